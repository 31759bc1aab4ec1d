/*
 * Measures inside the running app how long the plan and the warehouse take to open and how
 * smoothly the stock list scrolls. A made-up pattern is put into the editor first, because the
 * plan takes its colours from there and does not open without one. The scroll comes last and needs
 * the warehouse page open.
 */
import { editor } from '../../canvas/state.ts';
import { countBead } from '../../pattern/counts.ts';
import { BRAND_PALETTES } from '../../pattern/palettes.ts';
import type { ColorMap } from '../../pattern/types.ts';
import { byId } from '../../shell/dom.ts';
import { closeLayer } from '../../shell/layers.ts';
import { openDepot } from '../stock/stock.ts';
import { addWarehouse } from '../store.ts';
import { openBeadPlan } from './plan.ts';

const SIDE = 200;
const COLOURS = 120;
const ROUNDS = 9;

/** Milliseconds from a tap to the picture, and of the slowest frame while the warehouse scrolls. */
export async function measure(): Promise<{ plan: number; depot: number; scroll: number }> {
  addWarehouse('全部颜色');
  editor.currentPixelData = patternOf(BRAND_PALETTES.mard.slice(0, COLOURS));
  const plan = await timeToOpen('bcPage', openBeadPlan);
  const depot = await timeToOpen('btPage', openDepot);
  openDepot();
  return { plan, depot, scroll: await slowestScroll(byId('btStock', HTMLElement)) };
}

function patternOf(beads: (typeof BRAND_PALETTES)['mard']) {
  const colorMap: ColorMap = new Map();
  const pixelColors = Array.from({ length: SIDE }, (_, y) =>
    Array.from({ length: SIDE }, (_, x) => {
      // 7 and 120 share no factor, so a row runs through all 120 colours before one comes again;
      // the next row starts 3 colours further on.
      const bead = beads[(x * 7 + y * 3) % beads.length];
      // Keeps the counts in step with the cells, as the plan reads only the counts.
      countBead(colorMap, bead);
      return bead;
    }),
  );
  return { pixelColors, colorMap, cols: SIDE, rows: SIDE, cellSize: 4 };
}

/** Until the frame after the first one with the page has begun: then that one has been drawn. */
const drawn = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));

async function timeToOpen(page: string, open: () => void): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Each round has to start from a closed page, and the wait keeps the drawing of the closing
    // out of the time.
    closeLayer(page);
    await drawn();
    const started = performance.now();
    open();
    await drawn();
    times.push(performance.now() - started);
  }
  // The median: of 9 sorted times the one at index 4. ROUNDS must be odd for the index to be
  // whole.
  return times.sort((one, other) => one - other)[(ROUNDS - 1) / 2];
}

async function slowestScroll(list: HTMLElement): Promise<number> {
  let slowest = 0;
  for (let top = 0; top < list.scrollHeight; top += list.clientHeight) {
    const started = performance.now();
    list.scrollTo(0, top);
    // Has the browser lay out what has come into sight.
    list.getBoundingClientRect();
    await new Promise((resolve) => requestAnimationFrame(resolve));
    // The time includes the wait for the next frame, so it does not drop to 0 even where scrolling
    // costs nothing.
    slowest = Math.max(slowest, performance.now() - started);
  }
  return slowest;
}
