/*
 * Times the two costly parts of the keystone work inside the running app: warping a large canvas
 * for the projector, and redrawing the full screen while its scale changes. It fills the pattern
 * canvas once, and both measurements use that picture.
 */
import { patternCanvas } from '../../canvas/canvas.ts';
import { fullscreen } from '../../canvas/fullscreen.ts';
import type { Corners } from '../../shell/homography.ts';
import { services } from '../../shell/services.ts';
import { warpForFrame } from './warp.ts';

const CORNERS: Corners = [
  { x: 0.05, y: 0.1 },
  { x: 0.95, y: 0.05 },
  { x: 0.9, y: 0.9 },
  { x: 0.02, y: 0.95 },
];
/**
 * Sorts the array it is given, so callers pass copies; otherwise warps[0] would be the fastest run
 * and not the first. An even count gives the upper of the two middle values.
 */
const median = (times: number[]): number => times.sort((one, other) => one - other)[times.length >> 1];

/** A canvas of 1200 × 1200 pixels: warped for the projector, and pinched on the screen. */
export async function measure() {
  const canvas = patternCanvas();
  canvas.width = canvas.height = 1200;
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  // 120 × 120 cells of 10 pixels cover the canvas, each a different hue from its neighbour.
  for (let cell = 0; cell < 14_400; cell++) {
    context.fillStyle = `hsl(${(cell * 47) % 360} 70% 50%)`;
    context.fillRect((cell % 120) * 10, Math.floor(cell / 120) * 10, 10, 10);
  }
  const warps = Array.from({ length: 15 }, () => {
    const started = performance.now();
    warpForFrame(canvas, CORNERS);
    return performance.now() - started;
  });

  services.openFullscreen?.();
  const frames = await pinch(120);
  return {
    first: warps[0],
    warp: median([...warps]),
    frame: median([...frames]),
    slowest: Math.max(...frames),
  };
}

/** Changes the scale before each frame, as two fingers do, and takes the time from frame to frame. */
async function pinch(steps: number): Promise<number[]> {
  const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  // This frame only brings the loop into step, so that the first time taken spans a whole frame.
  await nextFrame();
  let last = await nextFrame();
  const frames: number[] = [];
  for (let step = 0; step < steps; step++) {
    // Runs from 0.3 to 1.49 in 120 steps, so no two frames share a scale.
    fullscreen.scale = 0.3 + step / 100;
    services.applyTransform?.();
    const now = await nextFrame();
    frames.push(now - last);
    last = now;
  }
  return frames;
}
