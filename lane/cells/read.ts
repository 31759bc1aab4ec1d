import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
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
import { type CellModels, chooseModel, type FontHints, type Route } from './routing.ts';
import { isWatermarkOnly } from './watermark.ts';

export interface CellReadResult extends Omit<Route, 'model'> {
  codes: CellCodes;
  /** The colour of each cell. */
  colours: readonly Rgb[];
  /** Cells with something printed in them, however many codes came of them. */
  filled: number;
  logits: CellLogits | null;
  /** The same as the model had it, where cells of one colour then agreed on what they hold. */
  asPrinted: AsPrinted | null;
  /** Cells emptied because they show nothing but a watermark. */
  watermarkBlanks: number;
  /** Cells at the chart's edge emptied because a ruler's number was read in them. */
  edgeCleared: number;
}

/** What is known of the chart; without it passes that ask for it do nothing. */
export interface ChartCells extends FontHints {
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
}

/** A chart's cells while they are read. */
interface Reading extends CellRead {
  readonly model: ModelSession;
  /** The part of each cell that its code stands in. */
  readonly prints: readonly CellPatch[];
}

/** Reads the bead code in every cell of a chart. */
export async function recognizeCells(
  ctx: EngineContext,
  cells: readonly CellPatch[],
  models: CellModels,
  chart: ChartCells = {},
): Promise<CellReadResult> {
  const { setting } = ctx;
  const { cropCode } = chart;
  const prints = cropCode ? cells.map((_, i) => cropCode(i)) : cells;
  const isSmall = chart.pitch !== undefined && chart.pitch < SMALL_CELL;
  const medians = cells.map(isSmall ? colourBesideCode : cellMedian);
  const inked = [...cells.keys()].filter((i) => !isBlank(cells[i], medians[i]));
  const sample = inked.map((i) => prints[i]);
  const { model, ...route } = await chooseModel(ctx, models, chart, sample);

  const reading: Reading = {
    model,
    cells,
    prints,
    cols: chart.cols,
    medians,
    readList: [...cells.keys()].filter((i) => setting('INK_GATE') || !isPlain(prints[i], medians[i])),
    codes: cells.map(() => null),
    logits: setting('CONSTRAINT_DECODE') ? createLogits(cells.length) : null,
    blanked: [],
  };
  const watermarkBlanks = await readOnce(ctx, reading, chart);
  await doubt(ctx, reading, models.cellHi, chart);
  const asPrinted = await agree(reading, chart.isPhoto ?? false, isSmall);
  const edgeCleared = cleanUp(ctx, reading, chart, route);
  return {
    ...route,
    codes: reading.codes,
    colours: medians,
    filled: setting('INK_GATE') ? cells.length : inked.length,
    logits: reading.logits,
    asPrinted,
    watermarkBlanks,
    edgeCleared,
  };
}

/** What a watermark shows never reads as a code with such a lead. */
const SURE = 8;

/** Decodes every cell of the read list, and answers how many turned out to show nothing but a watermark. */
async function readOnce(
  ctx: EngineContext,
  { model, cells, prints, medians, readList, codes, logits, blanked }: Reading,
  { isWatermarked, pitch }: ChartCells,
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
    const mayBeMark = isWatermarked && !blank && readMargin(scores, j) < SURE;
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

/** Looks at doubtful cells in other ways: some hold no code, some another one. */
async function doubt(
  ctx: EngineContext,
  reading: Reading,
  largeModel: ModelSession | null | undefined,
  { isPhoto, squeeze, cropSoft, cropLarge }: ChartCells,
): Promise<void> {
  // Blurred by a camera, a short code is as round as a peg, and so are all codes of a bead taken together where they drift.
  if (!isPhoto) emptyMarked({ ...reading, cells: reading.prints }, squeeze);
  if (cropSoft) await emptyNoisy(ctx, reading, reading.model, cropSoft);
  if (largeModel && cropLarge) await reread(ctx, reading, largeModel, cropLarge);
  await veto(ctx, reading);
}

/** Lets cells of one colour agree on their code. Of a photograph it answers what the model said before. */
async function agree(reading: Reading, isPhoto: boolean, isSmall: boolean): Promise<AsPrinted | null> {
  const { model, logits, prints } = reading;
  const asPrinted = isPhoto && logits ? { ...copyOf(logits), prints } : null;
  if (isPhoto || isSmall) {
    const expected = voteByLearntColours(reading, isPhoto);
    if (asPrinted && expected) await voteByMeanLooks(model, reading, asPrinted, expected);
  } else voteByColour(reading);
  return asPrinted;
}

/** Mends what colours show to be misread, and answers how many cells that emptied at the chart's edge. */
function cleanUp(
  ctx: EngineContext,
  reading: Reading,
  { isWatermarked }: ChartCells,
  { bySpecialist }: Pick<Route, 'bySpecialist'>,
): number {
  const { setting } = ctx;
  if (!isWatermarked) rescueBlanks(ctx, reading);
  if (bySpecialist && setting('CDEC_MERGE')) {
    recodeByColour(reading);
    if (setting('BG_PURGE')) purgeNoise(reading);
  }
  return setting('EDGE_PURGE') ? purgeEdges(ctx, reading) : 0;
}
