/*
 * Times one stroke across a large pattern and its undo by sending pointer events straight to the
 * canvas. The eyedropper is used because its first touch on a bead picks a colour and the rest of
 * the stroke paints with it, so one stroke covers both.
 */
import { drawPhoto } from '../canvas/convert.measure.ts';
import { processImage } from '../canvas/convert.ts';
import { byId } from '../shell/dom.ts';

/** A stroke over a pattern of 240 × 240 cells and its undo; times include the layout of the page. */
export async function measure() {
  byId('sizeSelect', HTMLSelectElement).value = '240';
  await processImage(await drawPhoto(1200, 1200));
  const canvas = byId('pixelCanvas', HTMLCanvasElement);
  canvas.setPointerCapture = () => {}; // it only takes fingers that are really there
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const touch = (type: string, x: number, y: number) =>
    canvas.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: left + x, clientY: top + y }),
    );
  const timed = (action: () => unknown): number => {
    const started = performance.now();
    action();
    // Reading the box makes the browser lay out the page at once, so that cost falls within the
    // measured time.
    canvas.getBoundingClientRect();
    return performance.now() - started;
  };

  byId('eyedropperBtn', HTMLElement).click();
  const begin = timed(() => touch('pointerdown', 20, height / 2));
  const moves: number[] = [];
  for (let x = 20; x < width; x += 3) {
    // The remainder shifts the finger down by up to 39 pixels and back again, so the stroke
    // crosses several rows.
    moves.push(timed(() => touch('pointermove', x, height / 2 + (x % 40))));
    // Waits for a frame outside the timed part, so the moves don't pile up within one frame.
    await new Promise(requestAnimationFrame);
  }
  const end = timed(() => touch('pointerup', width / 2, height / 2));
  const undo = timed(() => byId('retainBtn', HTMLElement).click());
  moves.sort((one, other) => one - other);
  // In sorted order the middle entry is the median and the last one the slowest.
  return { begin, move: moves[moves.length >> 1], slowestMove: moves[moves.length - 1], end, undo };
}
