import { applyReading } from '../apply.ts';
import { recognition } from '../session.ts';
import { openColourCheck } from './colour-check.ts';

const SIDE = 160;
const PITCH = 18;

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** The colour check of a chart of 160 × 160 cells, half of them in one bucket. */
export async function measure() {
  const chart = new OffscreenCanvas(SIDE * PITCH, SIDE * PITCH);
  const context = chart.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = '#5DE035';
  context.fillRect(0, 0, chart.width, chart.height);
  recognition.chartUri = URL.createObjectURL(await chart.convertToBlob());
  const grid = Array.from({ length: SIDE * SIDE }, (_, cell) => (cell % 2 ? 'B4' : `A${1 + (cell % 26)}`));

  const started = performance.now();
  applyReading({
    cols: SIDE,
    rows: SIDE,
    grid,
    originX: 0,
    originY: 0,
    pitchX: PITCH,
    pitchY: PITCH,
  });
  openColourCheck();
  await nextFrame();
  await nextFrame();
  const opened = performance.now() - started;

  const pane = document.querySelector('#ccBeads') as HTMLElement;
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const frames: number[] = [];
  for (let step = 0; step < 60; step++) {
    const before = performance.now();
    pane.scrollTop += 120;
    await nextFrame();
    frames.push(performance.now() - before);
  }
  frames.sort((one, other) => one - other);
  return {
    opened,
    typicalFrame: frames[30],
    slowestFrame: frames[59],
    cut: pane.querySelectorAll('[style*=url]').length,
  };
}
