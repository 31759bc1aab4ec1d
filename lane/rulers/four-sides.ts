import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
import { type Axis, other } from '../geometry/axis.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { type RulerBandFit, readRulerBand } from './band-judge.ts';
import { type InkSetting, looksNumbered, type RulerBand } from './band-read.ts';
import type { BandWindow } from './glyphs.ts';
import { partWithNumbers } from './part-with-numbers.ts';

export type Side = 'top' | 'bot' | 'left' | 'right';

/** Along which its numbers count. */
export const axisOf = (side: Side): Axis => (side === 'top' || side === 'bot' ? 'X' : 'Y');

interface SideFit extends RulerBandFit {
  /** The middle of the first cell in the picture. */
  xFirstAbs: number;
  window: BandWindow;
}

type Fits = Partial<Record<Side, SideFit>>;

const SIDES: readonly Side[] = ['top', 'bot', 'left', 'right'];
/** Heights of the windows, in cells. */
const DEPTHS = [0.55, 0.8, 1.05];
const INK: readonly InkSetting[] = [
  [28, 1],
  [18, 1],
  [65, 1],
  [28, 2],
  [28, 3],
];

/** Digits of fewer pixels are told apart only when enlarged. */
const SMALL_PITCH = 36;
const NEARLY_ALL = 0.95;

interface Pitches {
  X: number;
  Y: number;
}

/**
 * Reads the cell numbers on the four sides of a picture. An axis is answered when both of its rulers end with the same
 * number. When the time is up nothing is answered at all.
 */
export async function rulerOcrRead(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  pitches: Pitches,
): Promise<Partial<GridGeometry>> {
  const budget = ctx.setting('ROCR_MS');
  const deadline = budget > 0 ? ctx.host.now() + budget : Number.POSITIVE_INFINITY;
  let hasTimedOut = false;
  const isLate = () => {
    hasTimedOut ||= ctx.host.now() > deadline;
    return hasTimedOut;
  };
  const fits: Fits = {};
  for (const masked of [false, true]) {
    for (const side of SIDES) {
      const end = masked ? endOfBand(side, fits, pitches) : undefined;
      if (fits[side] || (masked && end === undefined)) continue;
      const fit = await readSide(model, image, side, pitches, isLate, end);
      if (hasTimedOut) {
        trace(ctx, 'RULER_OCR', () => 'out of time');
        return {};
      }
      if (fit) fits[side] = fit;
      trace(ctx, `RULER_OCR ${side}`, () => JSON.stringify(fit));
    }
  }
  const columns = agreed(fits.top, fits.bot);
  const rows = agreed(fits.left, fits.right);
  return {
    ...(columns && { cols: columns.count, pitchX: columns.pitch, originX: columns.origin }),
    ...(rows && { rows: rows.count, pitchY: rows.pitch, originY: rows.origin }),
  };
}

function searchBox(side: Side, { w, h }: PixelImage): BandWindow {
  const whole = { x0: 0, y0: 0, x1: w, y1: h };
  if (side === 'top') return { ...whole, y1: Math.round(0.18 * h) };
  if (side === 'bot') return { ...whole, y0: Math.round(0.82 * h) };
  if (side === 'left') return { ...whole, x1: Math.round(0.14 * w) };
  return { ...whole, x0: Math.round(0.86 * w) };
}

async function readSide(
  model: ModelSession,
  image: PixelImage,
  side: Side,
  pitches: Pitches,
  isLate: () => boolean,
  end: number | undefined,
): Promise<SideFit | null> {
  const axis = axisOf(side);
  const [pitch, across] = [pitches[axis], pitches[other(axis)]];
  const box = searchBox(side, image);
  const room = axis === 'X' ? box.y1 - box.y0 : box.x1 - box.x0;
  let best: SideFit | null = null;
  for (const share of DEPTHS) {
    const depth = Math.max(10, Math.round(across * share));
    for (let at = 0; at <= room - depth; at += Math.max(4, Math.floor(depth / 4))) {
      if (isLate()) return null;
      const window =
        axis === 'X'
          ? { ...box, y0: box.y0 + at, y1: box.y0 + at + depth }
          : { ...box, x0: box.x0 + at, x1: box.x0 + at + depth };
      const band: RulerBand = { ...window, axis, pitch, end };
      if (!(await mayBeRuler(model, image, band))) continue;
      const fit = await readRulerBand(model, image, band, INK);
      // Every window begins at the picture's edge.
      if (fit && fit.read > (best?.read ?? 0)) best = { ...fit, xFirstAbs: fit.first, window };
      // Other windows show the same ruler, and can't show it better.
      if (best && best.read >= NEARLY_ALL * best.count) return best;
    }
  }
  return best;
}

/** Reading a window whole, under one setting after the other, takes long: a few numbers tell whether it's worth it. */
async function mayBeRuler(model: ModelSession, image: PixelImage, band: RulerBand): Promise<boolean> {
  const part = partWithNumbers(image, band, band.axis, band.pitch);
  const zoom = band.pitch < SMALL_PITCH ? 2 : 1;
  return part !== null && looksNumbered(model, image, { ...band, ...part }, [28, zoom]);
}

/** Where a side's ruler must have ended, by what the rulers beside it and opposite say: a legend may follow. */
function endOfBand(side: Side, fits: Fits, { X, Y }: Pitches): number | undefined {
  const after = (fit: SideFit | undefined, pitch: number) =>
    fit && fit.xFirstAbs + (fit.count - 1) * fit.pitch + 0.75 * pitch;
  if (side === 'top' || side === 'bot') {
    if (fits.right) return fits.right.window.x0 - 0.1 * X;
    return after(side === 'top' ? fits.bot : fits.top, X);
  }
  if (fits.bot) return fits.bot.window.y0 + 0.1 * Y;
  return after(side === 'left' ? fits.right : fits.left, Y);
}

function agreed(first: SideFit | undefined, second: SideFit | undefined) {
  if (!first || !second || first.count !== second.count) return null;
  const pitch = (first.pitch + second.pitch) / 2;
  return { count: first.count, pitch, origin: (first.xFirstAbs + second.xFirstAbs) / 2 - 0.5 * pitch };
}
