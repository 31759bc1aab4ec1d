/*
 * Makes test charts of many named kinds, each repeatable from a seed. DRAW maps a kind's name to a
 * function that draws sizes, builds a look with fonts from heldOutFaces, draws the page and may
 * then wear it or photograph it. testCharts gives each chart a fresh Random, so a chart doesn't
 * depend on the ones before it. Within a chart the order of random draws matters: adding or moving
 * one can change whatever is drawn after it. Limits on the pitch bound the picture size of large
 * grids.
 */
import { chooseBend, FLAT, type Pose } from './camera.ts';
import { BEADS, WHITE } from './colours.ts';
import { heldOutFaces } from './fonts.ts';
import { chooseLook, chooseRareCells, type Look } from './look.ts';
import { mishandled } from './mishaps.ts';
import { onMonitor } from './monitor.ts';
import { drawPage } from './page.ts';
import { drawPattern, type Pattern } from './pattern.ts';
import { Random } from './random.ts';
import { onScreen } from './screenshot.ts';
import { onTable } from './table.ts';
import type { Chart } from './truth.ts';
import { passAround, photographed } from './wear.ts';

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
  halfwayColour: null,
  framed: true,
};

/** A figure that reaches the outermost lines of its chart with a few beads only. */
function sparselyEdged(random: Random, { cols, rows, beads }: Look): Pattern {
  return drawPattern(random, cols, rows, beads.length).map((bead, i) => {
    const column = i % cols;
    // The tests on `i` leave out the first and last rows: with 20 columns and 15 rows, 20 to 279
    // remain.
    const inside = column > 0 && column < cols - 1 && i >= cols && i < cols * (rows - 1);
    if (inside) return bead;
    return random.chance(0.15) ? random.whole(0, beads.length - 1) : -1;
  });
}

/** A page as people find it, in any style, that can be read where it is large enough. */
function readablePage(random: Random, wish: Partial<Look>): Chart {
  // `wish` is spread last so that a kind can override these defaults, as 'pale print' does with
  // `inkStrength`.
  const look = chooseLook(random, heldOutFaces(), {
    printed: true,
    screen: false,
    watermark: false,
    inkStrength: 1,
    codeSize: random.between(0.38, 0.52),
    legendText: 24,
    ...wish,
  });
  return drawPage(random, look);
}

/** As large as a printed sheet carries it. */
function printedSheet(random: Random, most: number): Chart {
  const cols = random.whole(16, most);
  // For `most` 60, 16 columns give 14 to 22 rows and 60 columns give 42 to 70, so the lower bound
  // stays below the upper.
  const rows = random.whole(
    Math.max(14, Math.round(cols * 0.7)),
    Math.min(most + 10, Math.round(cols * 1.4)),
  );
  // Aims at a long side of 2400 pixels: 70 cells get a pitch of 34, while 50 are held at 44.
  return readablePage(random, { cols, rows, pitch: Math.min(44, Math.round(2400 / Math.max(cols, rows))) });
}

/**
 * The defaults are all drawn from `random` even where `wish` replaces them.
 */
const pose = (random: Random, wish: Partial<Pose> = {}): Pose => ({
  turn: random.normal(0.05),
  tilt: random.between(0.05, 0.49),
  towards: random.between(0, 2 * Math.PI),
  share: random.between(0.5, 0.92),
  bend: FLAT,
  ...wish,
});

/** Key rings, earrings and bookmarks. */
function smallSize(random: Random): { cols: number; rows: number } {
  const short = random.whole(8, 15);
  const long = random.chance(0.4) ? random.whole(40, 110) : random.whole(8, 15);
  return random.chance(0.5) ? { cols: short, rows: long } : { cols: long, rows: short };
}

/**
 * `satisfies` checks each function but keeps the literal names, from which TestKind is made.
 */
const DRAW = {
  clean: (random) => {
    const look = chooseLook(random, heldOutFaces(), plainLook(random));
    // A look may come without lines; this kind shows a grid all the same.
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
    // A longest side of 90 cells allows a pitch of 24 to 28. The inner Math.max keeps the range
    // valid if a grid gets longer than 108.
    const pitch = random.whole(24, Math.max(24, Math.min(44, Math.floor(2600 / longest))));
    return passAround(random, drawPage(random, { ...look, pitch }), random.size(0.75, 1.25));
  },
  'small print': (random) => {
    const look = chooseLook(random, heldOutFaces(), {
      ...plainLook(random),
      cols: random.whole(40, 120),
      rows: random.whole(40, 120),
    });
    // Cells of 20 to 24 pixels shrink to between 15 and 21.6.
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
  'app screenshot': (random) => {
    const cols = random.whole(16, 50);
    const rows = Math.max(14, Math.round(cols * random.between(0.75, 1.3)));
    const legend = random.pick(['none', 'none', 'chips', 'blocks', 'capsules'] as const);
    const page = readablePage(random, { cols, rows, legend, pitch: random.whole(24, 44) });
    return onScreen(random, heldOutFaces(), page);
  },
  'sheet on a table': (random) => onTable(random, printedSheet(random, 60), pose(random)),
  'sheet turned': (random) =>
    onTable(
      random,
      printedSheet(random, 50),
      pose(random, {
        turn: random.between(-0.26, 0.26) + (random.pick([0, 0, 1, 2, 3]) * Math.PI) / 2,
        tilt: random.between(0.02, 0.35),
      }),
    ),
  'sheet bent': (random) =>
    onTable(
      random,
      printedSheet(random, 50),
      pose(random, { tilt: random.between(0.02, 0.3), bend: chooseBend(random) }),
    ),
  monitor: (random) => {
    const cols = random.whole(16, 45);
    const rows = Math.max(14, Math.min(36, Math.round(cols * random.between(0.7, 1.1))));
    // The rows share 900 pixels of height: 36 of them leave a pitch of at most 25, while few rows
    // are held at 30.
    const pitch = random.whole(18, Math.max(18, Math.min(30, Math.floor(900 / rows))));
    return onMonitor(random, heldOutFaces(), readablePage(random, { cols, rows, pitch, legendText: 16 }));
  },
  'small or a strip': (random) => {
    const size = smallSize(random);
    // A strip of 110 cells is held to a pitch of 26, which keeps its grid under 2900 pixels.
    const pitch = Math.min(random.whole(24, 64), Math.floor(2900 / Math.max(size.cols, size.rows)));
    const border = random.pick([0, 0, 1]);
    return passAround(random, readablePage(random, { ...size, pitch, border }), random.between(0.8, 1.1));
  },
  'over 100 cells': (random) =>
    readablePage(random, {
      cols: random.whole(110, 156),
      rows: random.whole(90, 156),
      pitch: random.whole(17, 19),
      codeSize: 0.5,
    }),
  'passed around': (random) => {
    const pitch = random.whole(24, 40);
    const watermark = random.chance(0.6);
    const [cols, rows] = [random.whole(20, 80), random.whole(20, 80)];
    const page = readablePage(random, { cols, rows, pitch, watermark });
    // The lower bound keeps cells at about 16 pixels or more: a pitch of 40 may shrink to 0.4 of
    // its size, 24 only to two thirds.
    return passAround(random, page, random.between(16 / pitch, 1));
  },
  'small figure on a large grid': (random) => {
    const [cols, rows] = [random.whole(40, 80), random.whole(40, 80)];
    // At 0.38 of the shorter side, 40 cells give a border of 15, which leaves 10 in the middle
    // when it runs along both sides.
    const border = Math.floor(Math.min(cols, rows) * random.between(0.25, 0.38));
    return readablePage(random, { cols, rows, border, lines: LINES, pitch: random.whole(22, 34) });
  },
  'rulers inside the frame': (random) => {
    const [cols, rows] = [random.whole(18, 70), random.whole(18, 70)];
    const rulers = random.pick([RULERS, { left: true, top: true, right: false, bottom: false }]);
    const page = readablePage(random, {
      ...{ cols, rows, rulers, rulersInside: true, lines: LINES },
      pitch: random.whole(20, 36),
      border: random.whole(0, 2),
    });
    return passAround(random, page, random.between(0.8, 1.1));
  },
  'chips below': (random) => {
    const [cols, rows] = [random.whole(24, 80), random.whole(24, 80)];
    const pitch = random.whole(20, 34);
    // The floor of 12 matters for small cells: a pitch of 20 times 0.3 would give 6.
    const legendText = Math.max(12, Math.round(pitch * random.between(0.3, 0.7)));
    return readablePage(random, { cols, rows, pitch, legend: 'chips', legendPlace: 'below', legendText });
  },
  'dense, without lines': (random) => {
    const cols = random.whole(100, 200);
    // Caps the grid at 25,000 cells: 200 columns allow 125 rows at most, 100 columns the full 200.
    const rows = random.whole(100, Math.min(200, Math.floor(25_000 / cols)));
    // 200 cells on the longer side bring the pitch down to 14.
    const pitch = Math.min(20, Math.floor(2900 / Math.max(cols, rows)));
    return readablePage(random, { cols, rows, pitch, lines: null, border: 0, cell: 'square', codeSize: 0.5 });
  },
  'outlined codes and rings': (random) => {
    const [cols, rows] = [random.whole(16, 60), random.whole(16, 60)];
    return readablePage(random, { cols, rows, pitch: random.whole(26, 44), ...chooseRareCells(random) });
  },
  'drifting print': (random) => {
    const [cols, rows] = [random.whole(36, 90), random.whole(36, 90)];
    // One axis steps a little less than a cell: 0.5 over 50 columns gives 0.99, so the codes end
    // up half a cell off after 50 columns.
    const codeStep = random.pick([
      { x: 1 - random.between(0.3, 0.7) / cols, y: 1 },
      { x: 1, y: 1 - random.between(0.3, 0.7) / rows },
    ]);
    // 90 cells leave 24 to 28. The upper bound would fall below 24 from 109 cells on, more than
    // this kind draws.
    const pitch = random.whole(24, Math.min(36, Math.floor(2600 / Math.max(cols, rows))));
    return readablePage(random, { cols, rows, pitch, codeStep, lines: null, border: 0, cell: 'square' });
  },
  'tiny print': (random) => {
    const [cols, rows] = [random.whole(30, 100), random.whole(30, 100)];
    const page = readablePage(random, { cols, rows, pitch: 24, codeSize: 0.52 });
    // The division turns a wished cell size of 11 to 16 pixels into a scale for the pitch of 24;
    // both 24s must change together.
    return passAround(random, page, random.between(11, 16) / 24);
  },
  'pale print': (random) => {
    const [cols, rows] = [random.whole(20, 70), random.whole(20, 70)];
    const inkStrength = random.between(0.3, 0.6);
    const page = readablePage(random, { cols, rows, inkStrength, pitch: random.whole(20, 34) });
    return passAround(random, page, random.between(0.8, 1.1));
  },
  'unusual pages': (random) => {
    const [cols, rows] = [random.whole(18, 70), random.whole(18, 70)];
    const shade = random.whole(18, 60);
    // All four wishes are built each time, so the bead colour is drawn even when another wish is
    // picked.
    const [dark, decorated, twoColoured, whiteLined] = [
      { paper: [shade, shade, shade], empty: 'paper' },
      { ornaments: true },
      { lines: { ...LINES, halfwayColour: random.pick(BEADS).colour } },
      { lines: { ...LINES, colour: WHITE, boldColour: WHITE } },
    ] satisfies Partial<Look>[];
    // Dark paper stands twice, so it has two of the five places.
    const wish = random.pick([dark, dark, decorated, twoColoured, whiteLined]);
    const page = readablePage(random, { cols, rows, pitch: random.whole(22, 36), ...wish });
    return passAround(random, page, random.between(0.8, 1.1));
  },
  'photographed in a hurry': (random) => {
    const tilt = random.between(0.02, 0.35);
    // The mishaps act on the finished photo, table included.
    return mishandled(random, onTable(random, printedSheet(random, 45), pose(random, { tilt })));
  },
  'small codes, all in black': (random) => {
    const [cols, rows] = [random.whole(16, 50), random.whole(16, 50)];
    const codeSize = random.between(0.24, 0.36);
    return readablePage(random, { cols, rows, codeSize, pitch: random.whole(36, 54), darkInkFrom: 0 });
  },
  'enlarged pegboards': (random) => {
    const [cols, rows] = [random.whole(8, 36), random.whole(8, 36)];
    const pitch = random.whole(44, Math.min(110, Math.floor(2900 / Math.max(cols, rows))));
    return readablePage(random, { cols, rows, pitch, empty: 'peg', border: random.whole(0, 2) });
  },
} satisfies Record<string, (random: Random) => Chart>;

export type TestKind = keyof typeof DRAW;
/**
 * The order of the keys decides the seeds in testCharts: a kind put in before others changes their
 * charts, one added at the end doesn't.
 */
export const TEST_KINDS = Object.keys(DRAW) as TestKind[];

/** Charts with fonts that no model was trained on; the same ones at every call with the same `seed`. */
export function* testCharts(count: number, kind: TestKind, seed = 0): Generator<Chart> {
  // Each kind has 0x1000 seeds of its own, so more than 4096 charts would run into the next
  // kind's. 'typical' has index 1 and starts at 0x7e57_1000 for `seed` 0.
  const first = FIRST_SEED + TEST_KINDS.indexOf(kind) * 0x1000 + seed * 0x100_0000;
  for (let i = 0; i < count; i++) yield DRAW[kind](new Random(first + i));
}
