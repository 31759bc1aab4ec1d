import { colourDistance, type Lab, rgbToLab } from '../../colour/lab.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import type { Key } from '../key.ts';
import type { LegendAudit } from '../legend/types.ts';
import { bodyColours, type CellBody } from './body-colours.ts';
import { referencesOf } from './references.ts';

/** A code for every cell by colour alone. */
export interface SwatchMatch {
  codes: (string | null)[];
  blanks: Set<number>;
  confs: Float32Array;
  /** By how many cells the counts miss what the legend declares. */
  diffSum: number;
}

/** Reads the codes printed in some cells; null where none is legible. */
export type CellReader = (cells: readonly number[]) => Promise<(string | null)[]>;

interface Cell {
  ink: number;
  lab: Lab;
  /** References by index; the one after the last is an empty cell. */
  is: number;
  second: number;
  /** How much further the second nearest colour is than the nearest. */
  margin: number;
}

interface Matching {
  codes: string[];
  /** One for each code, and the empty cells' own. */
  labs: Lab[];
  /** Declared quantities by reference; undefined for a code without one. */
  quotas: (number | undefined)[];
  /** How many cells no declared quantity accounts for. */
  rest: number;
  cells: Cell[];
}

/** Colours this near to empty cells need ink, or a count, to be told from them. */
const NEAR_BLANK = 14;
const PURE_WHITE = 5;
const PASSES = 3;
const ORPHANS = 400;

/**
 * Gives each cell the code whose colour in the legend is nearest, then lets cells that could be either go where the
 * declared quantities want them. Null when the legend shows too few different colours.
 */
export async function swatchMatch(
  image: PixelImage,
  lattice: GridGeometry,
  key: Pick<Key, 'declared' | 'colours' | 'unverified'>,
  legend: LegendAudit | null,
  readCells?: CellReader,
): Promise<SwatchMatch | null> {
  const references = key.declared.size >= 3 && referencesOf(image, key, legend);
  if (!references) return null;
  const matching = nearestOf(references, key, bodyColours(image, lattice));
  settleNearWhite(matching);
  for (let pass = 0; pass < PASSES && exchange(matching); pass++);
  if (readCells) await readOrphans(matching, readCells);
  return resultOf(matching, new Set(key.unverified));
}

function nearestOf(
  references: Map<string, Lab>,
  { declared }: Pick<Key, 'declared'>,
  bodies: readonly CellBody[],
): Matching {
  const codes = [...references.keys()];
  const labs = [...references.values(), blankColour(bodies)];
  const cells = bodies.map(({ colour, ink }) => {
    const lab = rgbToLab(...colour);
    let [is, second, least, next] = [0, 0, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    for (const [i, reference] of labs.entries()) {
      const distance = colourDistance(lab, reference);
      if (distance < least) [is, second, least, next] = [i, is, distance, least];
      else if (distance < next) [second, next] = [i, distance];
    }
    return { ink, lab, is, second, margin: next - least };
  });
  const rest = [...declared.values()].reduce((left, quantity) => left - quantity, cells.length);
  return { codes, labs, quotas: codes.map((code) => declared.get(code)), rest, cells };
}

/** The mean colour of the whitest cells. */
function blankColour(bodies: readonly CellBody[]): Lab {
  const whiteness = ({ colour }: CellBody) => {
    const [most, least] = [Math.max(...colour) / 255, Math.min(...colour) / 255];
    return most - (most ? (most - least) / most : 0);
  };
  const whitest = bodies
    .map((body) => ({ body, white: whiteness(body) }))
    .sort((a, b) => b.white - a.white)
    .slice(0, Math.max(8, Math.floor(0.15 * bodies.length)));
  const mean = (channel: number) =>
    whitest.reduce((sum, { body }) => sum + body.colour[channel], 0) / whitest.length;
  return rgbToLab(mean(0), mean(1), mean(2));
}

/** Gives codes that look like paper as many cells as they declare: a white one those with ink, a tinted one the nearest. */
function settleNearWhite({ codes, labs, quotas, cells }: Matching): void {
  const blank = codes.length;
  for (const [k, quota] of quotas.entries()) {
    const distance = colourDistance(labs[k], labs[blank]);
    if (quota === undefined || distance >= NEAR_BLANK) continue;
    const candidates = cells.filter((cell) => cell.is === k || cell.is === blank);
    for (const cell of candidates) cell.is = blank;
    const isWhite = distance < PURE_WHITE;
    const likely = isWhite
      ? candidates.filter(({ ink }) => ink >= 0.01).sort((a, b) => b.ink - a.ink)
      : [...candidates].sort((a, b) => colourDistance(a.lab, labs[k]) - colourDistance(b.lab, labs[k]));
    for (const cell of likely.slice(0, quota)) cell.is = k;
  }
}

const countsOf = ({ codes, cells }: Matching): number[] => {
  const counts = new Array<number>(codes.length + 1).fill(0);
  for (const { is } of cells) counts[is]++;
  return counts;
};

/** Moves the least sure cells of codes with too many to their second choice, where that has room. */
function exchange(matching: Matching): boolean {
  const { quotas, rest, cells } = matching;
  const counts = countsOf(matching);
  const room = [...quotas, rest];
  let moved = false;
  for (const [k, quota] of quotas.entries()) {
    if (quota === undefined) continue;
    let excess = counts[k] - quota;
    if (excess <= 0) continue;
    for (const cell of cells.filter(({ is }) => is === k).sort((a, b) => a.margin - b.margin)) {
      if (excess <= 0) break;
      if (counts[cell.second] >= (room[cell.second] ?? Number.POSITIVE_INFINITY)) continue;
      cell.is = cell.second;
      counts[cell.second]++;
      excess--;
      moved = true;
    }
  }
  return moved;
}

/** Reads cells that count as empty though something is printed in them, for codes that miss some. */
async function readOrphans(matching: Matching, read: CellReader): Promise<void> {
  const { codes, quotas, cells } = matching;
  const counts = countsOf(matching);
  const isShort = (k: number) => counts[k] < (quotas[k] ?? 0);
  if (!codes.some((_, k) => isShort(k))) return;
  const orphans = [...cells.keys()]
    .filter((i) => cells[i].is === codes.length && cells[i].ink >= 0.05)
    .sort((a, b) => cells[b].ink - cells[a].ink)
    .slice(0, ORPHANS);
  const reads = await read(orphans);
  for (const [at, i] of orphans.entries()) {
    const k = codes.indexOf(reads[at] ?? '');
    if (k < 0 || !isShort(k)) continue;
    cells[i].is = k;
    counts[k]++;
  }
}

function resultOf(matching: Matching, unverified: ReadonlySet<string>): SwatchMatch {
  const { codes, quotas, rest, cells } = matching;
  const counts = countsOf(matching);
  const blank = codes.length;
  const abundant = Math.max(12, Math.floor(cells.length / 667));
  // Codes without a quantity take their cells from those that no quantity accounts for.
  const undeclared = codes.reduce((sum, code, k) => {
    const isPresent = quotas[k] === undefined && counts[k] >= (unverified.has(code) ? 2 : abundant);
    return sum + (isPresent ? counts[k] : 0);
  }, 0);
  return {
    codes: cells.map(({ is }) => codes[is] ?? null),
    blanks: new Set([...cells.keys()].filter((i) => cells[i].is === blank)),
    confs: Float32Array.from(cells, ({ is, margin }) => (is === blank ? 0 : Math.min(1, 0.5 + margin / 30))),
    diffSum: quotas.reduce<number>(
      (sum, quota, k) => sum + (quota === undefined ? 0 : Math.abs(counts[k] - quota)),
      Math.abs(counts[blank] - (rest - undeclared)),
    ),
  };
}
