import { LETTERS } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import { update } from '../core/update.ts';
import type { CellPatch } from '../image/types.ts';
import { readProbability } from './logits.ts';
import { type CodeClasses, classesOf, scoreCells } from './model.ts';
import { CELL } from './patch.ts';

/** `cell2` and `cellFont` know families of fonts that `cell` misreads. */
export type CellModels = Pick<ModelSessions, 'cell'> &
  Partial<Pick<ModelSessions, 'cell2' | 'cellHi' | 'cellFont'>>;

/** What is known of the font that a chart's codes are printed in. */
export interface FontHints {
  /** The chart's layout proves that it is of the second model's family. */
  forceSecond?: boolean;
  /** The codes printed in the chart's own key, as far as colours tell. */
  fontAnchor?: ReadonlySet<string> | null;
}

export interface Route {
  model: ModelSession;
  /** It is a specialist's, not the base model. */
  bySpecialist: boolean;
  /** How often the base and the second model disagreed. */
  disagreement: number;
}

const SAMPLE = 192;
const MIN_SAMPLE = 32;

/** Chooses the model that reads a chart by letting the candidates read a sample of its inked cells. */
export async function chooseModel(
  ctx: EngineContext,
  { cell: base, cell2: second, cellFont: font }: CellModels,
  { forceSecond, fontAnchor }: FontHints,
  inkedCells: readonly CellPatch[],
): Promise<Route> {
  const { setting } = ctx;
  const route: Route = { model: base, bySpecialist: false, disagreement: 0 };
  if (!second || setting('CELL_ROUTE') === '0') return route;
  if (forceSecond && setting('CHIP_ROUTE') !== 'off') return { ...route, model: second, bySpecialist: true };
  const sample = inkedCells.slice(0, SAMPLE);
  if (sample.length < MIN_SAMPLE) return route;

  const baseReads = await probe(base, sample);
  const bySecond = compare(baseReads, await probe(second, sample));
  route.disagreement = bySecond.rate;
  if (prefersSecond(ctx, bySecond)) update(route, { model: second, bySpecialist: true });
  if (font && setting('FONT_ROUTE') && (await prefersFont(ctx, font, sample, baseReads, fontAnchor))) {
    update(route, { model: font, bySpecialist: true });
  }
  return route;
}

interface Read extends CodeClasses {
  confidence: number;
}

const isSure = (read: Read): boolean => Math.round(read.confidence * 1000) >= 500;

async function probe(model: ModelSession, sample: readonly CellPatch[]): Promise<Read[]> {
  const scores = await scoreCells(model, sample, CELL);
  return sample.map((_, i) => ({ ...classesOf(scores, i), confidence: readProbability(scores, i) }));
}

interface Disagreement {
  /** Cells that at least one model is sure of. */
  solid: number;
  /** The share of those that the models read differently. */
  rate: number;
  /** The share on which both are sure all the same. */
  flipRate: number;
}

const differs = (a: Read, b: Read): boolean => a.letter !== b.letter || a.number !== b.number;

function compare(first: readonly Read[], second: readonly Read[]): Disagreement {
  let solid = 0;
  let disagreeing = 0;
  let flips = 0;
  for (const [i, a] of first.entries()) {
    const b = second[i];
    if (!isSure(a) && !isSure(b)) continue;
    solid++;
    if (!differs(a, b)) continue;
    disagreeing++;
    if (isSure(a) && isSure(b)) flips++;
  }
  return { solid, rate: solid >= 16 ? disagreeing / solid : 0, flipRate: solid >= 32 ? flips / solid : 0 };
}

function prefersSecond({ setting }: EngineContext, { solid, rate, flipRate }: Disagreement): boolean {
  const disagrees = rate >= setting('CELL_ROUTE_D');
  if (setting('CELL_ROUTE') === 'div') return disagrees;
  if (disagrees && flipRate >= setting('CELL_ROUTE_F')) return true;
  // Or the base model gropes where the second one is sure.
  const zone = setting('CELL_ROUTE_ZONE');
  return zone !== null && rate >= zone[0] && solid >= 32 && flipRate < zone[1];
}

async function prefersFont(
  ctx: EngineContext,
  font: ModelSession,
  sample: readonly CellPatch[],
  baseReads: readonly Read[],
  fontAnchor: FontHints['fontAnchor'],
): Promise<boolean> {
  const { setting } = ctx;
  const fontReads = await probe(font, sample);
  const { rate, flipRate } = compare(baseReads, fontReads);
  if (rate < setting('FONT_ROUTE_D') || flipRate < setting('FONT_ROUTE_F')) return false;
  if (setting('FONT_ROUTE_MIRROR')) {
    // A model that reads mirrored codes as surely as upright ones is guessing.
    const upright = meanSureConfidence(fontReads);
    const mirrored = meanSureConfidence(await probe(font, sample.map(mirror)));
    if ((upright ? mirrored / upright : 1) > setting('FONT_ROUTE_MR')) return false;
  }
  return !setting('FONT_ROUTE_ANCHOR') || !fontAnchor || agreesWithKey(ctx, fontAnchor, baseReads, fontReads);
}

function meanSureConfidence(reads: readonly Read[]): number {
  const sure = reads.filter(({ confidence }) => confidence >= 0.5);
  return sure.length && sure.reduce((sum, { confidence }) => sum + confidence, 0) / sure.length;
}

/** A cell turned left to right. */
export function mirror(cell: CellPatch): CellPatch {
  const mirrored = new Uint8Array(cell.length);
  for (let i = 0; i < cell.length; i += 3) {
    const x = (i / 3) % CELL;
    mirrored.set(cell.subarray(i, i + 3), i + (CELL - 1 - 2 * x) * 3);
  }
  return mirrored;
}

/** Where the models contradict each other and the base model's codes aren't in the chart's key, the font's must be. */
function agreesWithKey(
  { setting }: EngineContext,
  key: ReadonlySet<string>,
  baseReads: readonly Read[],
  fontReads: readonly Read[],
): boolean {
  if (key.size < setting('FONT_ROUTE_AS')) return true;
  const inKey = ({ letter, number }: Read) => key.has(LETTERS[letter] + number);
  let flips = 0;
  let baseHits = 0;
  let fontHits = 0;
  for (const [i, base] of baseReads.entries()) {
    const font = fontReads[i];
    if (!isSure(base) || !isSure(font) || !differs(base, font)) continue;
    flips++;
    if (inKey(base)) baseHits++;
    if (inKey(font)) fontHits++;
  }
  if (!flips || flips < setting('FONT_ROUTE_AF') || 1 - baseHits / flips < setting('FONT_ROUTE_AO'))
    return true;
  return fontHits / flips >= baseHits / flips + setting('FONT_ROUTE_AM');
}
