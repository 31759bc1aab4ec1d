/*
 * Times how long the board takes to redraw while it is panned at several scales and then zoomed. A
 * large pattern is put into the editor and opened in the guide, ticks and a lit colour are added,
 * and each run then changes the view and draws directly, frame by frame.
 */
import { editor } from '../canvas/state.ts';
import { BRAND_PALETTES } from '../pattern/palettes.ts';
import { assign } from '../shell/assign.ts';
import { services } from '../shell/services.ts';
import { boardCanvas, renderBoard } from './board.ts';
import { guideState } from './session.ts';

const SIDE = 200;
const FRAMES = 60;

export interface Frames {
  name: string;
  /** Milliseconds from the change to the last pixel: the median, and the longest but three. */
  median: number;
  slow: number;
}

/** A pattern of 200 × 200 beads in 80 colours on a board of 104 pegs, on a screen of two pixels a layout pixel. */
export async function measure(): Promise<Frames[]> {
  // Has to come before the page opens, since the canvas gets its pixel size from this ratio.
  Object.defineProperty(window, 'devicePixelRatio', { value: 2 });
  const pixelColors = Array.from({ length: SIDE }, (_, y) =>
    Array.from(
      { length: SIDE },
      (_, x) => BRAND_PALETTES.mard[(Math.floor(x / 3) * 7 + Math.floor(y / 2) * 3) % 80],
    ),
  );
  editor.currentPixelData = { pixelColors, colorMap: new Map(), cols: SIDE, rows: SIDE, cellSize: 4 };
  services.openBeadingPage?.({ boardSize: 104 });
  // A fitted scale of 1 means that the board has not been fitted yet; the runs below start from
  // the real one.
  while (guideState.fitScale === 1) await nextFrame();
  for (let cell = 0; cell < SIDE * SIDE; cell += 3) guideState.mark.set.add(cell);
  guideState.currentHex = guideState.list[0].hex;

  const pan = (name: string, scale: number) => {
    assign(guideState, { scale, panX: -20 * scale, panY: -20 * scale });
    return run(name, () => {
      guideState.panX -= 3.3;
      guideState.panY -= 2.1;
    });
  };
  const results = [
    await pan('pan, whole board', guideState.fitScale),
    await pan('pan, beads at 7 px', 7),
    await pan('pan, codes at 14 px', 14),
  ];
  guideState.countMode = 1;
  guideState.currentHex = null;
  results.push(await pan('pan, numbers at 9 px', 9));
  assign(guideState, { scale: guideState.fitScale, panX: 0, panY: 0 });
  const grow = () => {
    // Sixty steps of 1.045 multiply to about 14, which takes 3.5 pixels a cell to roughly 49.
    guideState.scale *= 1.045;
  };
  results.push(await run('pinch, 3.5 to 50 px', grow, true));
  return results;
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

async function run(name: string, move: () => void, zooming = false): Promise<Frames> {
  const context = boardCanvas().getContext('2d') as CanvasRenderingContext2D;
  const times: number[] = [];
  for (let frame = 0; frame < FRAMES; frame++) {
    // Starts each measurement in a fresh frame, so that waiting for the screen is not counted.
    await nextFrame();
    const started = performance.now();
    move();
    renderBoard(zooming);
    // Browsers draw later: reading a pixel waits for it.
    context.getImageData(0, 0, 1, 1);
    times.push(performance.now() - started);
  }
  // In ascending order, index 30 of the 60 is the median, and index 56 has just three longer times
  // behind it, so three stray hiccups can't set the result.
  times.sort((one, other) => one - other);
  return { name, median: times[FRAMES / 2], slow: times[FRAMES - 4] };
}
