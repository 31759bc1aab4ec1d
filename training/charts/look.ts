import type { Rgb } from '../../lane/colour/lab.ts';
import { BEADS, type Bead, BLACK, grey, lumaOf, mix, WHITE } from './colours.ts';
import type { Face } from './fonts.ts';
import type { Random } from './random.ts';

/** Legends that need more than a coloured field with a code on it; `legends/` lays them out. */
export type LaidOutLegend =
  | `app-${'boxes' | 'greys' | 'stacked' | 'swatches' | 'bars' | 'big' | 'under'}`
  | `chip-${'capsules' | 'beside' | 'band' | 'line'}`
  | 'bar-rows'
  | 'text-below';

export type LegendKind =
  | 'none'
  /** Separate blocks with the code, "x" and the quantity below on the paper. */
  | 'blocks'
  /** Wide blocks: code at the left, quantity right of it. */
  | 'wide'
  /** "E1 (253)" in a pill. */
  | 'capsules'
  /** Code on the bead's colour, quantity on a bright half. */
  | 'badges'
  /** Small rounded chips right under the grid. */
  | 'chips'
  /** A row of joined colour fields. */
  | 'bars'
  /** A colour square with the text beside it. */
  | 'list'
  /** Round spots of colour, the code on them, the quantity below or beside. */
  | 'spots'
  /** A square and its code at the left, the quantity far off at the column's other end. */
  | 'table'
  | LaidOutLegend;

export type LegendPlace = 'below' | 'above' | 'beside';

export interface Sides {
  left: boolean;
  right: boolean;
  top: boolean;
  bottom: boolean;
}

/** What one chart looks like. Every part of the page draws from this one record. */
export interface Look {
  cols: number;
  rows: number;
  /** Width of a cell as drawn, in pixels. */
  pitch: number;
  beads: Bead[];
  face: Face;
  printed: boolean;
  padded: boolean;
  /** Height of the code's font, as a share of the pitch. */
  codeSize: number;
  /** Added between a code's characters, as a share of the font's height. */
  letterSpacing: number;
  /** From one code to the next, in cells: with anything but 1 the print runs away from its beads. */
  codeStep: { x: number; y: number };
  /** From this brightness of the bead on its code is dark. */
  darkInkFrom: number;
  /** How strongly codes stand out from their bead, up to 1. */
  inkStrength: number;
  /** How far each character's outline of the opposite brightness reaches, as a share of the font's height. */
  outline: number;
  /** Rings and labels have a bright middle, where the code stands. */
  cell: 'square' | 'gutter' | 'round' | 'ring' | 'label';
  /** A ring's or a label's middle: how far it reaches, as a share of the cell, and how bright it is. 1 is white. */
  middle: { radius: number; white: number };
  /** The share of a cell that lies free between beads with a gutter. */
  gutter: number;
  /** What an empty cell shows. */
  empty: 'paper' | 'white' | 'grey' | 'checkers' | 'cross' | 'dot' | 'peg';
  paper: Rgb;
  text: Rgb;
  lines: null | {
    width: number;
    colour: Rgb;
    boldEvery: number;
    boldWidth: number;
    boldColour: Rgb;
    /** Lines halfway between bold ones, as wide as those. */
    halfwayColour: Rgb | null;
    framed: boolean;
  };
  /** Empty cells around the pattern. */
  border: number;
  rulers: Sides;
  /** The rulers' numbers stand in cells like the chart's own, inside its frame. */
  rulersInside: boolean;
  legend: LegendKind;
  legendPlace: LegendPlace;
  /** Height of the legend's font in pixels. */
  legendText: number;
  title: boolean;
  /** Little pictures and badges in the page's corners. */
  ornaments: boolean;
  /** Bars and buttons of the phone around the chart. */
  screen: boolean;
  watermark: boolean;
}

function chooseBeads(random: Random): Bead[] {
  const count = random.chance(0.2) ? random.whole(2, 5) : random.whole(5, 40);
  const chosen = new Set<Bead>();
  while (chosen.size < count) {
    // Shades of one colour carry neighbouring codes, and patterns use several of them.
    const first = random.whole(0, BEADS.length - 1);
    for (let i = 0; i < random.whole(1, 4) && first + i < BEADS.length && chosen.size < count; i++) {
      chosen.add(BEADS[first + i]);
    }
  }
  const beads = [...chosen];
  const darkest = beads.reduce((a, b) => (lumaOf(b.colour) < lumaOf(a.colour) ? b : a));
  return [darkest, ...beads.filter((bead) => bead !== darkest)];
}

function chooseLines(random: Random, pitch: number, isDark: boolean): Look['lines'] {
  const width =
    pitch < 16 || random.chance(0.65) ? 1 : random.whole(1, Math.max(1, Math.round(pitch * 0.07)));
  const kind = random.weighted({ grey: 70, coloured: 25, white: 5 });
  const shade = isDark ? random.whole(85, 200) : random.whole(0, 225);
  const colour = { grey: grey(shade), coloured: random.pick(BEADS).colour, white: WHITE }[kind];
  const boldEvery = random.pick([0, 0, 5, 10, 10]);
  return {
    width,
    colour,
    boldEvery,
    halfwayColour: boldEvery === 10 && random.chance(0.2) ? random.pick(BEADS).colour : null,
    boldWidth: width + random.whole(1, 2),
    boldColour: random.chance(0.5)
      ? colour
      : random.chance(0.5)
        ? grey(random.whole(0, 130))
        : random.pick(BEADS).colour,
    framed: random.chance(0.35),
  };
}

function chooseRulers(random: Random): Sides {
  const all = (on: boolean): Sides => ({ left: on, right: on, top: on, bottom: on });
  const kind = random.weighted({ none: 30, all: 32, corner: 22, some: 16 });
  if (kind === 'none') return all(false);
  if (kind === 'all') return all(true);
  if (kind === 'corner') return { ...all(false), left: true, top: true };
  return {
    left: random.chance(0.5),
    right: random.chance(0.5),
    top: random.chance(0.5),
    bottom: random.chance(0.5),
  };
}

function choosePaper(random: Random): Rgb {
  const kind = random.weighted({ white: 53, tinted: 33, grey: 9, dark: 5 });
  if (kind === 'white') return WHITE;
  if (kind === 'dark') return grey(random.whole(18, 60));
  if (kind === 'grey') return grey(random.whole(200, 245));
  return [random.whole(230, 255), random.whole(230, 255), random.whole(230, 255)];
}

/** Empty lines around the figure: none, a few, or most of the grid. */
function chooseBorder(random: Random, side: number): number {
  if (random.chance(0.5)) return 0;
  if (random.chance(0.1)) return Math.floor(side * random.between(0.15, 0.38));
  return random.whole(1, Math.max(1, Math.min(4, Math.floor(side / 5))));
}

/** Any chart that pattern apps and people make, with what `wish` names as wished. */
export function chooseLook(random: Random, faces: readonly Face[], wish: Partial<Look> = {}): Look {
  const cols = wish.cols ?? Math.round(random.size(random.chance(0.1) ? 6 : 16, 140));
  const rows = wish.rows ?? (random.chance(0.35) ? cols : clamp(cols * random.size(0.6, 1.7), 6, 140));
  // Whole pixels mostly, since apps draw so; pictures are rescaled later.
  const widest = Math.min(64, 2600 / Math.max(cols, rows));
  const drawn = random.size(Math.min(14, widest), widest);
  const pitch = wish.pitch ?? (random.chance(0.85) ? Math.round(drawn) : drawn);
  const paper = wish.paper ?? choosePaper(random);
  const isDark = lumaOf(paper) < 128;
  const lines = random.chance(0.87) ? chooseLines(random, pitch, isDark) : null;
  const look: Look = {
    cols,
    rows,
    pitch,
    beads: chooseBeads(random),
    face: random.pick(faces),
    printed: random.chance(0.88),
    padded: random.chance(0.25),
    codeSize: random.between(0.34, 0.6),
    letterSpacing: 0,
    codeStep: { x: 1, y: 1 },
    darkInkFrom: random.between(100, 165),
    inkStrength: random.chance(0.7) ? 1 : random.between(0.5, 1),
    outline: 0,
    cell: pitch < 12 ? 'square' : random.weighted({ square: 82, gutter: 11, round: 7 }),
    middle: { radius: 0.37, white: 0.75 },
    gutter: 0.1,
    empty: isDark
      ? 'paper'
      : random.weighted({ paper: 50, white: 27, grey: 8, checkers: 8, cross: 4, dot: 3 }),
    paper,
    text: grey(isDark ? random.whole(180, 255) : random.whole(0, 90)),
    lines,
    border: lines ? chooseBorder(random, Math.min(cols, rows)) : 0,
    rulers: chooseRulers(random),
    rulersInside: false,
    legend: random.weighted({
      none: 12,
      blocks: 26,
      wide: 12,
      capsules: 14,
      badges: 8,
      chips: 12,
      bars: 6,
      list: 8,
      spots: 5,
      table: 5,
    }),
    legendText: Math.round(random.size(11, Math.max(14, Math.min(44, pitch * Math.max(cols, rows) * 0.035)))),
    title: random.chance(0.7),
    ornaments: random.chance(0.06),
    screen: random.chance(0.2),
    watermark: random.chance(0.1),
    legendPlace: random.weighted({ below: 84, above: 6, beside: 10 }),
    ...wish,
  };
  if (look.cell === 'gutter') look.gutter = random.between(0.08, 0.2);
  return look;
}

/** Codes with an outline, mostly in one ink on every bead; or beads drawn as rings around their code. */
export function chooseRareCells(random: Random): Partial<Look> {
  if (random.chance(0.3)) {
    const radius = random.between(0.27, 0.38);
    const codeSize = radius * random.between(0.8, 1.05);
    return { cell: 'ring', codeSize, middle: { radius, white: random.pick([0.75, 1]) } };
  }
  return {
    cell: 'square',
    outline: random.between(0.06, 0.16),
    ...(random.chance(0.7) && { darkInkFrom: random.pick([0, 256]) }),
  };
}

/**
 * Small codes that leave most of their cell free, with an outline or on a label of their own. They stand in its middle: a
 * model that has learnt others, too, tells a shifted lattice less surely.
 */
export function chooseSmallCodes(random: Random): Partial<Look> {
  const codeSize = random.between(0.24, 0.4);
  const kind = random.weighted({ plain: 35, outlined: 45, label: 20 });
  if (kind === 'outlined') return { codeSize, ...chooseRareCells(random) };
  if (kind === 'plain') return { cell: 'square', codeSize };
  return { cell: 'label', codeSize, middle: { radius: codeSize * random.between(0.5, 0.8), white: 1 } };
}

const clamp = (value: number, low: number, high: number) => Math.round(Math.max(low, Math.min(high, value)));

/** The ink that a code is printed with on a bead's colour. */
export function inkOn(colour: Rgb, look: Pick<Look, 'darkInkFrom' | 'inkStrength'>): Rgb {
  const full = lumaOf(colour) >= look.darkInkFrom ? BLACK : WHITE;
  return mix(colour, full, look.inkStrength);
}

export function printedAs(code: string, padded: boolean): string {
  return padded && code.length === 2 ? `${code[0]}0${code[1]}` : code;
}
