import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';
import { scoreAlike } from './alike.ts';
import type { CellCodes, CellRead } from './cell-codes.ts';
import { purgeEdges, purgeNoise, recodeByColour, rescueBlanks } from './clean-up.ts';
import { voteByColour } from './colour-vote.ts';
import { isBlank, isPlain, SMALL_CELL } from './crop.ts';
import { emptyMarked } from './drawn-marks.ts';
import { type AsPrinted, voteByLearntColours, voteByMeanLooks } from './learnt-colour-vote.ts';
import { type CellLogits, copyOf, createLogits, readMargin, storeScores } from './logits.ts';
import { blankProbability, codeOf } from './model.ts';
import { cellMedian, colourBesideCode } from './patch.ts';
import { emptyNoisy, reread, veto } from './reread.ts';
import { chooseModel } from './routing.ts';
import { isWatermarkOnly } from './watermark.ts';

export interface CellReadResult {
  codes: CellCodes;
  /** The colour of each cell. */
  colours: readonly Rgb[];
  /** Cells with something printed in them, however many codes came of them. */
  filled: number;
  logitStore: CellLogits | null;
  /** The same as the model had it, where cells of one colour then agreed on what they hold. */
  asPrinted: AsPrinted | null;
  /** Cells emptied because they show nothing but a watermark. */
  wmBlanks: number;
  /** Cells at the chart's edge emptied because a ruler's number was read in them. */
  edgeCleared: number;
  /** A specialist read the chart instead of the base model. */
  routed2: boolean;
  routeRate: number;
}

export type CellModelSet = Pick<ModelSessions, 'cell'> &
  Partial<Pick<ModelSessions, 'cell2' | 'cellHi' | 'cellFont'>>;

/** What is known of the chart; without it passes that ask for it do nothing. */
export interface ChartCells {
  /** Columns of the lattice. */
  cols?: number | undefined;
  /** The smaller side of a cell in the picture. */
  pitch?: number | undefined;
  /** How much wider than high cells are in the picture. */
  squeeze?: number;
  isWatermarked?: boolean;
  isPhoto?: boolean;
  /** The part of a cell that its code stands in, where that doesn't fill it. */
  cropCode?: ((index: number) => CellPatch) | undefined;
  /** The same part without a camera's noise and a screen's own pixels, where the chart was photographed. */
  cropSoft?: ((index: number) => CellPatch) | undefined;
  /** A cell at twice the size. */
  cropLarge?: (index: number) => CellPatch;
  /** The chart's layout proves that it is of the second model's family. */
  forceSecond?: boolean;
  /** The codes printed in the chart's own key, as far as colours tell. */
  fontAnchor?: ReadonlySet<string> | null;
}

/** Reads the bead code in every cell of a chart. */
export async function recognizeCells(
  ctx: EngineContext,
  cells: readonly CellPatch[],
  models: CellModelSet,
  chart: ChartCells = {},
): Promise<CellReadResult> {
  const { setting } = ctx;
  const { isWatermarked = false, isPhoto = false, cropCode } = chart;
  const prints = cropCode ? cells.map((_, i) => cropCode(i)) : cells;
  const isSmall = chart.pitch !== undefined && chart.pitch < SMALL_CELL;
  const medians = cells.map(isSmall ? colourBesideCode : cellMedian);
  const inked = [...cells.keys()].filter((i) => !isBlank(cells[i], medians[i]));
  const { model, routed2, routeRate } = await chooseModel(
    ctx,
    {
      base: models.cell,
      second: models.cell2 ?? null,
      font: models.cellFont ?? null,
      forceSecond: chart.forceSecond ?? false,
      fontAnchor: chart.fontAnchor ?? null,
    },
    inked.map((i) => prints[i]),
  );

  const read: CellRead = {
    cells,
    gcols: chart.cols,
    medians,
    readList: [...cells.keys()].filter((i) => setting('INK_GATE') || !isPlain(prints[i], medians[i])),
    codes: cells.map(() => null),
    logits: setting('CONSTRAINT_DECODE') ? createLogits(cells.length) : null,
    blanked: [],
  };
  const wmBlanks = await mainRead(ctx, model, read, prints, isWatermarked, chart.pitch);
  // Blurred by a camera, a short code is as round as a peg, and so are all codes of a bead taken together where they drift.
  if (!isPhoto) emptyMarked({ ...read, cells: prints }, chart.squeeze);
  if (chart.cropSoft) await emptyNoisy(ctx, read, model, chart.cropSoft);
  if (models.cellHi && chart.cropLarge) await reread(ctx, read, models.cellHi, chart.cropLarge);
  await veto(ctx, read);
  const asPrinted = isPhoto && read.logits ? { ...copyOf(read.logits), prints } : null;
  if (isPhoto || isSmall) {
    const expected = voteByLearntColours(read, isPhoto);
    if (asPrinted && expected) await voteByMeanLooks(model, read, asPrinted, expected);
  } else voteByColour(read);
  if (!isWatermarked) rescueBlanks(ctx, read);
  if (routed2 && setting('CDEC_MERGE')) {
    recodeByColour(read);
    if (setting('BG_PURGE')) purgeNoise(read);
  }
  const edgeCleared = setting('EDGE_PURGE') ? purgeEdges(ctx, read) : 0;
  return {
    codes: read.codes,
    colours: medians,
    filled: setting('INK_GATE') ? cells.length : inked.length,
    logitStore: read.logits,
    asPrinted,
    wmBlanks,
    edgeCleared,
    routed2,
    routeRate,
  };
}

/** What a watermark shows never reads as a code with such a lead. */
const SURE = 8;

/** Decodes every cell of the read list, and answers how many turned out to show nothing but a watermark. */
async function mainRead(
  ctx: EngineContext,
  model: ModelSession,
  { cells, medians, readList, codes, logits, blanked }: CellRead,
  prints: readonly CellPatch[],
  watermarked: boolean,
  pitch?: number,
): Promise<number> {
  const { setting, host } = ctx;
  const total = readList.length;
  const blankFrom = setting('BLANK_TH');
  const keepBlanked = setting('BLANK_RESCUE');
  let watermarkOnly = 0;
  const scores = await scoreAlike(
    model,
    readList.map((i) => prints[i]),
    readList.map((i) => medians[i]),
    setting('CELL_CHUNK'),
    (done) => host.progress?.({ stage: 'read', done, total }),
  );
  for (const [j, i] of readList.entries()) {
    const p = blankProbability(scores, j);
    const blank = p !== null && p >= blankFrom;
    const mayBeMark = watermarked && !blank && readMargin(scores.letter, scores.num, j) < SURE;
    if (mayBeMark && p !== null && isWatermarkOnly(ctx, cells[i], p, pitch)) {
      watermarkOnly++;
      continue;
    }
    const code = codeOf(scores, j);
    if (!blank) codes[i] = code;
    else if (keepBlanked) blanked.push({ i, p, code });
    else continue;
    if (logits) storeScores(logits, i, scores, j, p);
  }
  host.progress?.({ stage: 'read', done: total, total });
  return watermarkOnly;
}
