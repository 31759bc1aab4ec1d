import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
import { type Axis, strides } from '../geometry/axis.ts';
import { cutOut, type GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { type BeadHeat, type BeadLattice, HEAT_STEP, heatAround } from '../lattice/beads/fit.ts';
import { coverPicture } from '../lattice/full-lattice.ts';
import { findLargeBox } from '../lattice/gridcrop.ts';
import { chipStripFind, isChipPixel } from '../legend/chips/find-strip.ts';
import { summitBeside } from '../math/fit.ts';
import { remembering } from '../math/remembering.ts';

/** Rows further down may already belong to a legend. */
const SURELY_CHART = 0.65;

/** The lattice of a chart that was found by its beads, laid between them as well as the picture shows. */
export async function layBetweenBeads(
  ctx: EngineContext,
  lineJudge: ModelSession | null,
  image: PixelImage,
  beads: BeadLattice,
): Promise<GridGeometry> {
  const { pitchX, pitchY, originX, originY, cols, rows } = beads;
  const found = { pitchX, pitchY, originX, originY, cols, rows };
  const X = fitBetweenBeads(image, found, 'X');
  const Y = fitBetweenBeads(image, found, 'Y');
  const fitted = { ...found, pitchX: X.pitch, pitchY: Y.pitch, originX: X.origin, originY: Y.origin };
  const loc = { ...fitted, ...centreOnBeads(beads.heat, fitted) };
  trace(ctx, 'BEAD', () => `${JSON.stringify(found)} -> ${JSON.stringify(loc)}`);
  // Beads end where a chart's empty cells begin.
  const whole = coverPicture(ctx, image, { X: [loc.pitchX, loc.originX], Y: [loc.pitchY, loc.originY] });
  const box = lineJudge && (await findLargeBox(lineJudge, image, whole));
  return box ? cutOut(whole, box) : { ...loc, rows: rowsAboveChips(ctx, image, loc) };
}

interface AxisFit {
  pitch: number;
  origin: number;
}

/** How far pitch and origin are tried, in thousandths and in twentieths of a cell; the outermost ones aren't trusted. */
const MOST_STRETCH = 15;
const MOST_SHIFT = 10;
/** The lines must lose so much of their ink. */
const CLEARER = 0.95;

/** Moves an axis so that as little ink as possible lies where its lines go: between beads there is hardly any. */
function fitBetweenBeads(image: PixelImage, loc: GridGeometry, axis: Axis): AxisFit {
  const seed: AxisFit =
    axis === 'X' ? { pitch: loc.pitchX, origin: loc.originX } : { pitch: loc.pitchY, origin: loc.originY };
  const inkUnder = lineInk(image, loc, axis);
  let best = { ...seed, ink: Number.POSITIVE_INFINITY, isInner: false };
  for (let stretch = -MOST_STRETCH; stretch <= MOST_STRETCH; stretch++) {
    const pitch = seed.pitch * (1 + stretch / 1000);
    for (let shift = -MOST_SHIFT; shift <= MOST_SHIFT; shift++) {
      const origin = seed.origin + (shift / 20) * pitch;
      const ink = inkUnder(pitch, origin);
      const isInner = Math.abs(stretch) < MOST_STRETCH && Math.abs(shift) < MOST_SHIFT;
      if (ink < best.ink) best = { pitch, origin, ink, isInner };
    }
  }
  return best.isInner && best.ink <= CLEARER * inkUnder(seed.pitch, seed.origin) ? best : seed;
}

/** The share of ink under an axis' inner lines, for any pitch and origin of theirs. */
function lineInk({ rgb, w, h }: PixelImage, loc: GridGeometry, axis: Axis) {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const lines = axis === 'X' ? cols : rows;
  const [from, to] =
    axis === 'X'
      ? [originY, originY + SURELY_CHART * rows * pitchY]
      : [originX + 0.05 * cols * pitchX, originX + 0.95 * cols * pitchX];
  const first = Math.max(0, Math.round(from));
  const end = Math.min(acrossSize - 1, Math.round(to));
  // Neighbouring candidates share most of their lines.
  const inkOn = remembering(
    (place: number) => {
      let ink = 0;
      for (let across = first; across < end; across += 2) {
        if (isChipPixel(rgb, (place * step + across * acrossStep) * 3)) ink++;
      }
      return ink;
    },
    (place) => place,
  );
  const looks = Math.max(0, Math.ceil((end - first) / 2));
  return (pitch: number, origin: number): number => {
    let ink = 0;
    let met = 0;
    for (let line = 1; line < lines; line++) {
      const place = Math.round(origin + line * pitch);
      if (place < 1 || place >= size - 1) continue;
      ink += inkOn(place);
      met += looks;
    }
    return met ? ink / met : 1;
  };
}

/** Half a cell each way, in sixteenths. */
const STEPS = 8;

/** Moves a lattice so that the beads' heat lies in the middle of its cells. */
function centreOnBeads(heat: BeadHeat, loc: GridGeometry): Pick<GridGeometry, 'originX' | 'originY'> {
  const px = loc.pitchX / HEAT_STEP;
  const py = loc.pitchY / HEAT_STEP;
  const massAt = (x: number, y: number): number => {
    const cols = Math.floor((heat.w - x) / px);
    const rows = Math.min(Math.floor(SURELY_CHART * loc.rows), Math.floor((heat.h - y) / py));
    let sum = 0;
    for (let row = 0; row < rows; row++) {
      for (let column = 0; column < cols; column++)
        sum += heatAround(heat, x + column * px, y + row * py, px, py);
    }
    return cols > 0 && rows > 0 ? sum / (cols * rows) : 0;
  };

  const step = px / 16;
  const x0 = (loc.originX + loc.pitchX / 2) / HEAT_STEP;
  const y0 = (loc.originY + loc.pitchY / 2) / HEAT_STEP;
  let best = { x: x0, y: y0, mass: Number.NEGATIVE_INFINITY };
  for (let down = -STEPS; down <= STEPS; down++) {
    for (let right = -STEPS; right <= STEPS; right++) {
      const [x, y] = [x0 + right * step, y0 + down * step];
      const mass = massAt(x, y);
      if (mass > best.mass) best = { x, y, mass };
    }
  }
  const x = best.x + step * summitOf((by) => massAt(best.x + by * step, best.y));
  const y = best.y + step * summitOf((by) => massAt(x, best.y + by * step));
  return { originX: HEAT_STEP * x - loc.pitchX / 2, originY: HEAT_STEP * y - loc.pitchY / 2 };
}

/** Where around 0 a function is highest, at most one step away. */
const summitOf = (valueAt: (step: number) => number): number =>
  Math.max(-1, Math.min(1, summitBeside(valueAt(-1), valueAt(0), valueAt(1))));

/** The lattice's rows without those that ran on into chips below the chart. */
function rowsAboveChips(ctx: EngineContext, image: PixelImage, loc: GridGeometry): number {
  const { originY, pitchY, rows } = loc;
  const top = Math.max(0, Math.round(originY + 0.4 * rows * pitchY));
  const end = Math.min(image.h - 1, Math.round(originY + (rows + 4) * pitchY));
  const strip = chipStripFind(ctx, image, loc, [top, end]);
  if (!strip) return rows;
  const above = Math.floor((strip.rows[0].by0 - originY) / pitchY);
  // With fewer rows left, what was found are scattered beads of the chart itself.
  return above >= Math.max(8, Math.floor(0.6 * rows)) && above < rows ? above : rows;
}
