import { type Axis, other } from '../geometry/axis.ts';
import { boundedShortSide, detectText, type Region, SHORT_SIDE, type TextBox } from '../text/detect.ts';
import { axisOf, type Side } from './four-sides.ts';
import type { RailFit } from './rail-fit.ts';
import { middleOf, type RulerRun, rulerLine, type SideTiming, seedAlong } from './ruler-run.ts';
import { fitNumbers } from './side-numbers.ts';

export interface SideRequest {
  side: Side;
  box: Region;
  hint: number;
  /** The band was cut along the grid's edge, with this pitch. */
  edgePitch?: number;
  /** The opposite ruler was read: a few crops may tell enough. */
  opposing?: boolean;
}

/** In cells of so many pixels the detector sees every number; smaller ones are enlarged for it. */
const CELL = 56;

/** Reads the numbers of one side and fits them; null when they form no ruler. */
export async function readSide(run: RulerRun, request: SideRequest): Promise<RailFit | null> {
  const { ctx, opts, sessions, image } = run;
  const { side, box, edgePitch, opposing = false } = request;
  const hint = edgePitch || request.hint;
  const timing: SideTiming = {
    side,
    mode: edgePitch ? 'edge' : 'margin',
    detectionMs: 0,
    readMs: 0,
    cropsRead: 0,
    cropsSkipped: 0,
  };
  opts.profile?.sides.push(timing);
  if (!sessions.ppDet) return null;
  const [x0, y0, x1, y1] = box;
  const [width, height] = [x1 - x0, y1 - y0];
  const wanted = hint ? Math.min(width, height) * Math.max(1, CELL / hint) : SHORT_SIDE;
  const T = boundedShortSide(width, height, Math.round(wanted));
  const start = ctx.host.now();
  const found = await detectText(sessions.ppDet, image, box, T, opts.nativeDet);
  timing.detectionMs += ctx.host.now() - start;

  const fitWith = (pitch: number, mayLimit: boolean) => {
    const boxes = found
      .flatMap((text) => perCell(text, axisOf(side), pitch))
      .map((text) => ({ x0: text.x0 + x0, x1: text.x1 + x0, y0: text.y0 + y0, y1: text.y1 + y0 }))
      .filter((text) => isOnRuler(run, side, text));
    return fitNumbers(run, side, boxes, pitch, mayLimit, timing);
  };
  const fit = await fitWith(hint, opposing);
  if (!fit || !hint || Math.abs(fit.pitch - hint) / hint <= 0.03) return fit;
  const again = await fitWith(fit.pitch, false);
  return again && again.cover >= fit.cover ? again : fit;
}

/** Numbers that stand close are found as one text: it is cut into as many parts as it covers cells. */
function perCell(box: TextBox, axis: Axis, pitch: number): TextBox[] {
  const [start, end] = axis === 'X' ? [box.x0, box.x1] : [box.y0, box.y1];
  const length = end - start;
  if (!pitch || length <= 1.6 * pitch) return [box];
  const parts = Math.round(length / pitch);
  const cut = (i: number) => start + Math.round((i * length) / parts);
  return Array.from({ length: parts }, (_, i) =>
    axis === 'X' ? { ...box, x0: cut(i), x1: cut(i + 1) } : { ...box, y0: cut(i), y1: cut(i + 1) },
  );
}

function isOnRuler(run: RulerRun, side: Side, box: TextBox): boolean {
  const across = other(axisOf(side));
  const seed = seedAlong(run, across);
  return !seed || Math.abs(middleOf(box, across) - rulerLine(seed, side)) <= 0.48 * seed.pitch;
}
