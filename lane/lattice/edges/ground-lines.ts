import { colourDistance, type Rgb } from '../../colour/lab.ts';
import {
  type Axis,
  type AxisCells,
  allOf,
  type Box,
  cellsOf,
  inward,
  type Lattice,
  other,
  type Place,
  SIDES,
  type Span,
} from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { median } from '../../math/numeric.ts';
import { remembering } from '../../math/remembering.ts';
import { lightAlong } from './running-lines.ts';

/** The middle of a cell, in which its colour is seen, and the pixels of it that are looked at: every so many. */
const FROM = 0.2;
const TO = 0.8;
const STEP = 2;
/** Empty cells of one chart differ by less, also where light falls unevenly. */
export const SAME_GROUND = 18;
/** How far a line may lie off its place, in pitches, and pixels from it at which the paper beside it is seen. */
const SLACK = 0.1;
const BESIDE = 3;
/** More lines of cells tell no more. */
const MOST = 16;

/** What borders between cells of one colour show when they are laid over one another: moiré and noise lie elsewhere in each. */
export interface GroundLines {
  /** How many there are. */
  borders: number;
  /** How much a line stands out there, and how much whatever else repeats in those cells, in levels of brightness. */
  strength: number;
  rest: number;
}

export interface Ground {
  /** The colour that most cells of a column (X) or row (Y) have, and what share of them. */
  colourOf(axis: Axis, line: number, across: Span): { colour: Rgb; share: number };
  /** The lines that cross some columns (X) or rows (Y) between cells of a colour, or of any one colour. */
  linesAcross(axis: Axis, lines: readonly number[], across: Span, colour?: Rgb): GroundLines;
}

const isAlike = (one: Rgb, other: Rgb): boolean => colourDistance(one, other) < SAME_GROUND;

/** What a picture shows of a chart's ground, and of the page around it. */
export function groundOf(image: PixelImage, lattice: Lattice, chart: Box): Ground {
  const colourAt = remembering(
    (place: Place) => meanColour(image, lattice, place),
    ([column, row]) => (row + 1) * (lattice.X.count + 2) + column + 1,
  );
  const colourOf: Ground['colourOf'] = (axis, line, across) =>
    commonest(cellsOf({ axis, line, across }).map(colourAt));
  // Pale lines between empty cells show in one colour only, such as yellow ones in blue.
  const inColours = [1, 0, 2].map((channel) => linesIn(image, lattice, colourAt, channel));
  const clearness = inColours.map((linesAcross) =>
    SIDES.map((side) => {
      const { axis, end } = side;
      const across = chart[other(axis)];
      const { colour } = colourOf(axis, chart[axis][end] - inward(side), across);
      const { strength, rest } = linesAcross(axis, someOf(chart[axis]), across, colour);
      return strength - rest;
    }).reduce((sum, clear) => sum + clear),
  );
  return { colourOf, linesAcross: inColours[clearness.indexOf(Math.max(...clearness))] };
}

/** Sees lines in one of a picture's channels. */
function linesIn(
  image: PixelImage,
  lattice: Lattice,
  colourAt: (place: Place) => Rgb,
  channel: number,
): Ground['linesAcross'] {
  const lightOf = (axis: Axis) =>
    remembering(
      (line: number) => lightAlong(image, lattice, { axis, line }, (rgb, at) => rgb[at + channel]),
      (line) => line,
    );
  const lights = { X: lightOf('X'), Y: lightOf('Y') };
  return (axis, lines, across, colour) => {
    const along = lattice[other(axis)];
    const borders: Float32Array[] = [];
    for (const line of lines) {
      const cells = cellsOf({ axis, line, across }).map(colourAt);
      const light = lights[axis](line);
      for (let i = 1; light && i < cells.length; i++) {
        const ground = colour ?? cells[i - 1];
        if (isAlike(cells[i - 1], ground) && isAlike(cells[i], ground))
          borders.push(aroundBorder(light, along, across[0] + i));
      }
    }
    return { borders: borders.length, ...laidOver(borders, along.pitch) };
  };
}

/** Some lines of a span, and mostly the same ones when that changes a little. */
export function someOf(span: Span): number[] {
  const lines = allOf(span);
  const every = Math.ceil(lines.length / MOST);
  return lines.filter((line) => line % every === 0);
}

function commonest(colours: readonly Rgb[]): { colour: Rgb; share: number } {
  const alike = colours.map((colour) => colours.filter((other) => isAlike(colour, other)).length);
  const most = Math.max(...alike);
  return { colour: colours[alike.indexOf(most)], share: most / colours.length };
}

function meanColour({ rgb, w, h }: PixelImage, { X, Y }: Lattice, [column, row]: Place): Rgb {
  const within = ({ origin, pitch }: AxisCells, cell: number, size: number): Span => [
    Math.max(0, Math.round(origin + (cell + FROM) * pitch)),
    Math.min(size - 1, Math.round(origin + (cell + TO) * pitch)),
  ];
  const [left, right] = within(X, column, w);
  const [top, bottom] = within(Y, row, h);
  const sum = [0, 0, 0];
  let count = 0;
  for (let y = top; y <= bottom; y += STEP) {
    for (let x = left; x <= right; x += STEP, count++) {
      const at = 3 * (y * w + x);
      for (let channel = 0; channel < 3; channel++) sum[channel] += rgb[at + channel];
    }
  }
  return [sum[0] / count, sum[1] / count, sum[2] / count];
}

/** How much each place from the middle of one cell to that of the next stands out from both sides. */
function aroundBorder(light: Float32Array, { origin, pitch }: AxisCells, border: number): Float32Array {
  const half = Math.floor(pitch / 2);
  const middle = Math.round(origin + border * pitch);
  return Float32Array.from({ length: 2 * half + 1 }, (_, i) => {
    const at = middle - half + i;
    return light[at] - (light[at - BESIDE] + light[at + BESIDE]) / 2;
  });
}

function laidOver(borders: readonly Float32Array[], pitch: number): Pick<GroundLines, 'strength' | 'rest'> {
  if (!borders.length) return { strength: 0, rest: 0 };
  const shared = Array.from(borders[0], (_, i) => Math.abs(median(borders.map((border) => border[i]))));
  const middle = (shared.length - 1) / 2;
  const slack = Math.max(1, Math.round(SLACK * pitch));
  const isNear = (reach: number) => (_: number, i: number) => Math.abs(i - middle) <= reach;
  const isBeside = isNear(slack + BESIDE + 1);
  return {
    strength: Math.max(...shared.filter(isNear(slack))),
    rest: Math.max(...shared.filter((value, i) => !isBeside(value, i))),
  };
}
