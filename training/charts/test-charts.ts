import { heldOutFaces } from './fonts.ts';
import { chooseLook, type Look } from './look.ts';
import { drawPage } from './page.ts';
import { drawPattern, type Pattern } from './pattern.ts';
import { Random } from './random.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed } from './wear.ts';

export type TestKind = 'clean' | 'typical' | 'small print' | 'photographed' | 'sparse edges';

/** Far from the seeds of training charts. */
const FIRST_SEED = 0x7e57_0000;

const RULERS = { left: true, right: true, top: true, bottom: true };

/** A chart as a pattern app exports it: grid lines, rulers, title and a legend that can be read. */
function plainLook(random: Random): Partial<Look> {
  return {
    cols: random.whole(18, 48),
    rows: random.whole(18, 48),
    pitch: random.whole(28, 42),
    printed: true,
    inkStrength: 1,
    codeSize: random.between(0.4, 0.5),
    cell: 'square',
    empty: 'paper',
    paper: [255, 255, 255],
    rulers: RULERS,
    legend: 'blocks',
    legendText: random.whole(22, 30),
    title: true,
    screen: false,
    watermark: false,
  };
}

const LINES: Look['lines'] = {
  width: 1,
  colour: [150, 150, 150],
  boldEvery: 10,
  boldWidth: 2,
  boldColour: [60, 60, 60],
  framed: true,
};

/** A figure that reaches the outermost lines of its chart with a few beads only. */
function sparselyEdged(random: Random, { cols, rows, beads }: Look): Pattern {
  return drawPattern(random, cols, rows, beads.length).map((bead, i) => {
    const column = i % cols;
    const inside = column > 0 && column < cols - 1 && i >= cols && i < cols * (rows - 1);
    if (inside) return bead;
    return random.chance(0.15) ? random.whole(0, beads.length - 1) : -1;
  });
}

const draw: Record<TestKind, (random: Random) => Chart> = {
  clean: (random) => {
    const look = chooseLook(random, heldOutFaces(), plainLook(random));
    return drawPage(random, { ...look, lines: look.lines ?? LINES });
  },
  typical: (random) => {
    const look = chooseLook(random, heldOutFaces(), {
      cols: random.whole(18, 90),
      rows: random.whole(18, 90),
      printed: true,
      legendText: random.whole(18, 30),
    });
    const longest = Math.max(look.cols, look.rows);
    const pitch = random.whole(24, Math.max(24, Math.min(44, Math.floor(2600 / longest))));
    return passAround(random, drawPage(random, { ...look, pitch }), random.size(0.75, 1.25));
  },
  'small print': (random) => {
    const look = chooseLook(random, heldOutFaces(), {
      ...plainLook(random),
      cols: random.whole(40, 120),
      rows: random.whole(40, 120),
    });
    return passAround(
      random,
      drawPage(random, { ...look, pitch: random.whole(20, 24) }),
      random.between(0.75, 0.9),
    );
  },
  photographed: (random) =>
    photographed(random, drawPage(random, chooseLook(random, heldOutFaces(), plainLook(random)))),
  'sparse edges': (random) => {
    const look = chooseLook(random, heldOutFaces(), { ...plainLook(random), lines: LINES });
    return drawPage(random, look, sparselyEdged(random, look));
  },
};

/** Charts with fonts and seeds that no model was trained on; the same ones at every call. */
export function* testCharts(count: number, kind: TestKind): Generator<Chart> {
  const offset = Object.keys(draw).indexOf(kind) * 0x1000;
  for (let i = 0; i < count; i++) yield draw[kind](new Random(FIRST_SEED + offset + i));
}
