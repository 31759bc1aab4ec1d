import { LETTERS } from '../../lane/colour/codes.ts';
import { BEADS, type Bead, mix, WHITE } from './colours.ts';
import type { Face } from './fonts.ts';
import { chooseLook, chooseRareCells, chooseSmallCodes, type LegendKind, type Look } from './look.ts';
import { photographScreen } from './monitor.ts';
import { drawPage } from './page.ts';
import { photographPrint } from './paper.ts';
import type { Random } from './random.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed, rescaled } from './wear.ts';

/** Mostly codes that exist, and enough of the others that a model learns every letter with every number. */
function chooseCode(random: Random): string {
  return random.chance(0.7) ? random.pick(BEADS).code : random.pick([...LETTERS]) + random.whole(0, 99);
}

/** Beads whose colours say nothing about their codes. */
export function shuffledBeads(random: Random): Bead[] {
  const pale = random.chance(0.15) ? random.between(0.4, 0.95) : 0;
  const beads = new Map<string, Bead>();
  while (beads.size < 90) {
    const code = chooseCode(random);
    beads.set(code, { code, colour: mix(random.pick(BEADS).colour, WHITE, pale) });
  }
  return [...beads.values()];
}

/** A small chart in which every cell is another code: as much to learn as a page full of figures. */
function drawSwatches(random: Random, faces: readonly Face[], wish: Partial<Look> = {}): Chart {
  const { cols = random.whole(10, 16), rows = random.whole(10, 16) } = wish;
  const look = chooseLook(random, faces, {
    cols,
    rows,
    pitch: Math.round(random.size(22, 64)),
    beads: shuffledBeads(random),
    printed: true,
    border: 0,
    legend: 'none',
    title: false,
    screen: false,
    letterSpacing: random.chance(0.2) ? random.between(-0.04, 0.2) : 0,
    ...(random.chance(0.12) && chooseRareCells(random)),
    ...(random.chance(0.25) && chooseSmallCodes(random)),
    ...wish,
  });
  const emptyShare = random.pick([0.04, 0.1, 0.3]);
  const pattern = Int16Array.from({ length: cols * rows }, () =>
    random.chance(emptyShare) ? -1 : random.whole(0, look.beads.length - 1),
  );
  return drawPage(random, look, pattern);
}

/** How charts reach the engine, and how many come each way. */
export const WAYS = { exported: 10, 'passed around': 32, photographed: 14, 'on paper': 24, monitor: 20 };
export type Way = keyof typeof WAYS;

/** Swatches as they reach the engine, with cells of `size` pixels or of all sizes that codes are still printed in. */
export function sentSwatches(
  random: Random,
  faces: readonly Face[],
  way: Way,
  { size, ...wish }: Partial<Look> & { size?: number } = {},
): Chart {
  if (way === 'monitor') return shownOnMonitor(random, faces, wish);
  const drawn = drawSwatches(random, faces, wish);
  const pitch = size ?? (random.chance(0.75) ? random.size(12, 30) : random.size(14, 62));
  const scale = pitch / drawn.truth.lattice.pitchX;
  if (way === 'exported') return rescaled(drawn, scale, 'high');
  if (way === 'passed around') {
    // Often through an odd size in between.
    const between = random.chance(0.4) ? random.size(0.6, 1.6) : 1;
    return passAround(random, passAround(random, drawn, scale * between), 1 / between);
  }
  const camera = random.size(0.8, 1.8);
  const photograph = way === 'on paper' ? photographPrint : photographed;
  const photo = photograph(random, rescaled(drawn, scale * camera, 'high'));
  return passAround(random, photo, 1 / camera);
}

/** Cells as large as people show charts on their monitors. */
function shownOnMonitor(random: Random, faces: readonly Face[], wish: Partial<Look>): Chart {
  const shown = drawSwatches(random, faces, { pitch: random.whole(17, 32), ...wish });
  const photo = photographScreen(random, shown, true);
  // Larger photos than the engine works on are made smaller first.
  return random.chance(0.3) ? rescaled(photo, random.between(0.6, 1), 'high') : photo;
}

/** A legend with many entries, large enough to be read. */
export function sentLegend(
  random: Random,
  faces: readonly Face[],
  legend: LegendKind = random.pick(['blocks', 'blocks', 'blocks', 'bars', 'badges']),
): Chart {
  const drawn = drawSwatches(random, faces, {
    legend,
    legendText: Math.round(random.size(14, 56)),
    pitch: 24,
  });
  const sent = passAround(random, drawn, random.size(0.6, 1.2));
  return random.chance(0.12) ? photographed(random, sent) : sent;
}
