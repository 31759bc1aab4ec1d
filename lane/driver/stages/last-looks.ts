import { cropCode } from '../../cells/crop.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import { judgeByShape } from '../../corrections/last-looks/bead-shape.ts';
import { addCapsuleKeys } from '../../corrections/last-looks/capsule-keys.ts';
import { refereeByColour } from '../../corrections/last-looks/colour-referee.ts';
import { dropAbandoned, dropUnattested } from '../../corrections/last-looks/forgotten-keys.ts';
import { judgeByColour } from '../../corrections/last-looks/grid-colour.ts';
import { rescueByInk } from '../../corrections/last-looks/ink-rescue.ts';
import { purifyKey } from '../../corrections/last-looks/key-purity.ts';
import { readSmallCells } from '../../corrections/last-looks/second-opinion.ts';
import { emptyStrokes } from '../../corrections/last-looks/strokes.ts';
import { mendWatermarked } from '../../corrections/last-looks/watermark-pocket.ts';
import type { LegendState } from '../../legend/legend.ts';
import { sum } from '../../math/numeric.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';
import { showsPalette } from './correct-by-colour.ts';
import { welcome } from './welcome.ts';
import { withoutLegend } from './without-legend.ts';

/** A look at nothing but what was read in the grid and its key. */
type Look = (ctx: EngineContext, grid: RunGrid, legend: LegendState) => unknown;

const onGrid =
  (look: Look) =>
  (ctx: EngineContext, { grid, legend }: RecognitionRun): void =>
    void look(ctx, grid, legend);

/** The same by colours, which have to be the palette's. */
const byColour =
  (look: Look) =>
  (ctx: EngineContext, run: RecognitionRun): void => {
    if (showsPalette(run)) look(ctx, run.grid, run.legend);
  };

export const capsuleKeys = onGrid(addCapsuleKeys);
export const unattested = onGrid(dropUnattested);
export const strokes = onGrid((_, grid, legend) => emptyStrokes(grid, legend));
export const purity = byColour(purifyKey);
export const gridColour = byColour(judgeByColour);

export function colourReferee(ctx: EngineContext, { grid, legend }: RecognitionRun): void {
  const { logits } = grid;
  if (logits && legend.declared) refereeByColour(ctx, { ...grid, logits }, legend.declared);
}

/** What was misread in a legend or ruler below the pattern may have hidden the gap above it until now. */
export function secondTrim(ctx: EngineContext, run: RecognitionRun): void {
  if (!ctx.setting('LEG_TRIM2')) return;
  const { grid } = run;
  const { codes, rows, trimmed, filled } = withoutLegend(ctx, run, grid);
  if (trimmed) update(grid, { codes, rows, filled: filled ?? grid.filled, trimmed: grid.trimmed + trimmed });
}

export async function smallCells(ctx: EngineContext, { grid, legend }: RecognitionRun): Promise<void> {
  await welcome(() => readSmallCells(ctx, grid, legend));
}

export async function beadShape(ctx: EngineContext, { grid, legend }: RecognitionRun): Promise<void> {
  const { loc, rows } = grid;
  if (legend.declared) await welcome(() => judgeByShape(ctx, { ...grid, cols: loc.cols, rows }, legend));
}

export async function inkRescue(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { grid, legend, picture, sessions } = run;
  const { cellHi } = sessions;
  if (!cellHi) return;
  const cropLarge = (i: number) => cropCode(picture, grid.loc, i, { size: 64 });
  await welcome(() => rescueByInk(ctx, { ...grid, cols: grid.loc.cols, cropLarge }, cellHi, legend));
}

export function abandoned(ctx: EngineContext, { grid, legend, reports }: RecognitionRun): void {
  const { moves } = (reports.carb ?? {}) as { moves?: Record<string, number> };
  if (moves) dropAbandoned(ctx, grid.codes, legend, moves);
}

export function watermarkPocket(ctx: EngineContext, { grid, legend, picture }: RecognitionRun): void {
  mendWatermarked(ctx, { image: picture, ...grid }, legend);
}

/** A total that is further off was misread, or counts something else. */
const MISREAD = 1.2;

/**
 * Where the grid has more beads than the chart's title counts, a part of its key was taken for cells; where it hasn't
 * even as many cells, some are missing.
 */
export function titleTotal({ run: { titleBeads } }: EngineContext, { grid }: RecognitionRun): void {
  if (!titleBeads) return;
  const cells = grid.rows * grid.loc.cols;
  const beads = countBeads(grid);
  const isTooLarge = beads > titleBeads && beads < MISREAD * titleBeads;
  const isTooSmall = cells < titleBeads && MISREAD * cells > titleBeads;
  if (isTooLarge || isTooSmall) grid.isSizeDoubted = true;
}

const countBeads = ({ codes, rows, loc }: RunGrid): number =>
  codes.slice(0, rows * loc.cols).filter(Boolean).length;

/** Beads can be missed, or a quantity misread. But where more of them are missing, the chart goes on beyond its grid. */
const FOUND = 0.97;

/** Compares the grid with the sum of a key that was read whole. */
export function keyTotal(_: EngineContext, { grid, legend }: RecognitionRun): void {
  const quantities = Object.entries(legend.declared ?? {});
  const isWhole = quantities.every(([code]) => legend.printed.has(codeKey(code)));
  if (isWhole && countBeads(grid) < FOUND * sum(quantities.map(([, quantity]) => quantity))) {
    grid.isSizeDoubted = true;
  }
}
