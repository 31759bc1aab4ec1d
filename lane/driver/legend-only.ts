import { betterFitted } from '../calibration/fitted.ts';
import { countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { hueDegrees } from '../colour/hue.ts';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import type { EngineContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { Move } from '../image/types.ts';
import { type Legend, type LegendSource, marksOf } from '../legend/legend.ts';
import { sum } from '../math/numeric.ts';
import { readPicture } from './reading.ts';
import { openPicture, READING } from './run.ts';
import type { RecognitionRun, RunPicture } from './state.ts';

/** A lattice as the app's hand-fitting page knows it, in pixels of the uploaded picture. */
export interface FittedLattice {
  cell: number;
  /** The first cell's top left corner. */
  offX: number;
  offY: number;
  cols: number;
  rows: number;
}

/** What a person framed; the legend may go on left and right of it. */
export interface LegendBox {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

export type LegendOnlyResult =
  | { ok: false; reason: string }
  | {
      ok: boolean;
      route: 'legendOnly';
      legend: Legend | null;
      blockOf: Record<string, Rgb> | null;
      /** Codes whose quantity was counted in the grid. */
      legendUnverified?: string[];
      legendDbg: LegendSource | string | null;
      imageW: number;
      imageH: number;
      scale: number;
      ms: number;
    };

/** Reads only the legend in a box that a person drew. The grid under their lattice tells which codes to expect. */
export async function recognizeLegendOnly(
  engine: EngineContext,
  imgBuf: Uint8Array,
  geom?: FittedLattice | null,
  legendBox?: LegendBox | null,
): Promise<LegendOnlyResult> {
  if (!geom || !legendBox) return { ok: false, reason: 'missing_geom_or_legendBox' };
  const t0 = engine.host.now();
  const { cell, offX, offY, cols, rows } = geom;
  // Without the grid's size the box can still be read.
  const size = { cols: Math.max(1, cols || 1), rows: Math.max(1, rows || 1) };
  const lattice = { originX: offX, originY: offY, pitchX: cell, pitchY: cell, ...size };
  const { picture, given } = await openPicture(engine, imgBuf, lattice);
  if (!given) return { ok: false, reason: 'missing_geom_or_legendBox' };
  const settled = engine.setting('GEOM_REFINE_OFF')
    ? given
    : await betterFitted(engine, await getSessions(engine), picture, given);

  const legendRows = rowsOf(legendBox, picture, settled);
  const { answer, run } = await readPicture(engine, stagesFor(engine), {
    picture,
    given: settled,
    marks: { legendRows },
    t0,
  });
  if (!answer.ok) return { ok: false, reason: answer.reason };
  const { declared, blockOf, unverified } = run.legend;
  if (declared && marksOf(run.legend).app) addUnseen(engine, declared, run);
  if (declared && blockOf && run.legend.scan && !engine.setting('LGC_OFF')) renameByColour(declared, blockOf);
  return {
    ok: declared !== null,
    route: 'legendOnly',
    legend: declared,
    blockOf,
    ...(unverified.size > 0 && { legendUnverified: [...unverified] }),
    legendDbg: run.legend.source,
    imageW: picture.w,
    imageH: picture.h,
    scale: picture.scale,
    ms: Math.round(engine.host.now() - t0),
  };
}

/** Whatever the grid says, the key is what stands in the box. */
function stagesFor({ setting }: EngineContext): typeof READING {
  const skipped = ['route', 'grid-synth', 'routed-synth', ...(setting('LGONLY_APP_OFF') ? ['appstyle'] : [])];
  return Object.fromEntries(Object.entries(READING).filter(([name]) => !skipped.includes(name)));
}

/**
 * Of keys as pattern apps export them white blocks can't be seen. Where the grid shows far more beads of a letter than the
 * key declares, the letter's commonest other code is such a block.
 */
function addUnseen({ setting }: EngineContext, declared: Legend, { grid, legend }: RecognitionRun): void {
  const counts = countCells(grid.codes);
  const keys = Object.keys(declared).map(codeKey);
  for (const letter of new Set([...counts.keys()].map((code) => code[0]))) {
    const ofLetter = [...counts].filter(([code]) => code[0] === letter);
    const unseen = ofLetter.filter(
      ([code, count]) => !keys.includes(code) && count > setting('CD_APPEAL_CAP'),
    );
    if (!unseen.length) continue;
    const [code, count] = unseen.reduce((most, next) => (next[1] > most[1] ? next : most));
    const printed = sum(Object.keys(declared).map((key) => (key[0] === letter ? (declared[key] ?? 0) : 0)));
    const gap = sum(ofLetter.map(([, cells]) => cells)) - printed;
    if (gap < Math.max(0.3 * count, 0.08 * printed, 12)) continue;
    declared[code] = count;
    legend.unverified.add(code);
  }
}

/** The box's rows; one that ends just short of the picture's edge meant all up to it, and the grid is no legend. */
function rowsOf(
  box: LegendBox,
  { h, scale, taken }: RunPicture,
  { originX, originY, pitchX, pitchY, cols, rows }: GridGeometry,
): { y0: number; y1: number } {
  // On a picture that was straightened the box's edges lean.
  const ends = (y: number) =>
    [originX, originX + cols * pitchX].map((x) => (taken ? rowWhere(taken.at, x, y) : y));
  const margin = Math.max(16, Math.round(0.04 * h));
  let y0 = Math.max(0, Math.min(...ends(box.y0 * scale)));
  let y1 = Math.min(h, Math.max(...ends(box.y1 * scale), y0 + 10));
  if (box.y1 * scale >= h - margin) y1 = h;
  if (box.y0 * scale <= margin) y0 = 0;
  const middle = ((box.x0 + box.x1) / 2) * scale;
  const isBeside = middle < originX || middle > originX + cols * pitchX;
  const gridBottom = Math.ceil(originY + rows * pitchY);
  if (!isBeside && gridBottom > y0 && gridBottom < y1 - 8) y0 = gridBottom;
  return { y0, y1 };
}

/** The row of the straightened picture that shows, in column `x`, row `y` of the one as taken. */
function rowWhere(toTaken: Move, x: number, y: number): number {
  let row = y;
  for (let pass = 0; pass < 5; pass++) row += y - toTaken(x, row)[1];
  return row;
}

/** Darker colours are blacks: their hue is that of the light or of a JPEG's noise. */
const DARKEST_HUE = 60;

const hueOf = (colour: Rgb): number | null => (Math.max(...colour) < DARKEST_HUE ? null : hueDegrees(colour));

/** How far apart two colours are by hue, or by brightness when both are grey. */
function toneDistance(one: Rgb, other: Rgb): { distance: number; isHue: boolean } {
  const [a, b] = [hueOf(one), hueOf(other)];
  if (a !== null && b !== null) {
    const distance = Math.abs(a - b);
    return { distance: Math.min(distance, 360 - distance), isHue: true };
  }
  const isMixed = a !== null || b !== null;
  return { distance: isMixed ? Infinity : Math.abs(Math.max(...one) - Math.max(...other)), isHue: false };
}

/** Moves a quantity to the free code that has its block's tone, when its own has another one altogether. */
function renameByColour(legend: Legend, blockOf: Record<string, Rgb>): void {
  for (const code of Object.keys(legend)) {
    const [block, own] = [blockOf[code], MARD.get(code)];
    if (!block || !own) continue;
    const { distance, isHue } = toneDistance(block, own);
    if (distance <= (isHue ? 45 : 40)) continue;
    const free = [...MARD].filter(([name]) => !(name in legend));
    const tone = ([, bead]: readonly [string, Rgb]) => toneDistance(block, bead).distance;
    const [name, bead] = free.reduce((best, next) => (tone(next) < tone(best) ? next : best));
    if (tone([name, bead]) > (toneDistance(block, bead).isHue ? 25 : 15)) continue;
    legend[name] = legend[code];
    blockOf[name] = block;
    delete legend[code];
    delete blockOf[code];
  }
}
