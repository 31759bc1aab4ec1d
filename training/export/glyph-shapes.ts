/*
 * Renders each character in every training face, reduces it to a coarse grid of ink shares with
 * its aspect, and clusters these shapes into a few forms per character. The forms are written as
 * compact strings to a JSON file in the app's folder, replacing what was there. It runs from top
 * to bottom once, on load.
 */
import { writeFileSync } from 'node:fs';
import { createCanvas } from '@napi-rs/canvas';
import { COLUMNS, ROWS, type Shape } from '../../app/recognition/page-reader/shapes.ts';
import { cssFont, type Face, trainingFaces } from '../charts/fonts.ts';

/**
 * Writes the shapes by which the page knows the characters of bead codes: what each looks like in the faces that charts
 * are printed with, gathered in a few forms.
 */
const CHARACTERS = 'ABCDEFGHLMPQRTYZ0123456789';
const FORMS = 6;
const PASSES = 20;
const SIZE = 96;

function shapeOf(character: string, face: Face): Shape | null {
  const ctx = createCanvas(2 * SIZE, 2 * SIZE).getContext('2d');
  ctx.font = cssFont(face, SIZE);
  ctx.fillText(character, SIZE / 2, 1.5 * SIZE);
  const { data } = ctx.getImageData(0, 0, 2 * SIZE, 2 * SIZE);
  // The canvas is never filled, so its background is transparent and alpha alone tells ink from
  // paper.
  const isInk = (x: number, y: number) => data[4 * (y * 2 * SIZE + x) + 3] > 127;
  const sides = Array.from({ length: 2 * SIZE }, (_, at) => at);
  const columns = sides.filter((x) => sides.some((y) => isInk(x, y)));
  const rows = sides.filter((y) => sides.some((x) => isInk(x, y)));
  if (columns.length === 0) return null;
  const [left, top] = [columns[0], rows[0]];
  const [width, height] = [(columns.at(-1) as number) + 1 - left, (rows.at(-1) as number) + 1 - top];
  const ink = Array.from({ length: COLUMNS * ROWS }, (_, cell) => {
    const [column, row] = [cell % COLUMNS, Math.floor(cell / COLUMNS)];
    let [sum, count] = [0, 0];
    // Rounding the start down lets neighbouring cells share a border pixel, and leaves none empty
    // even for a glyph narrower than the grid, so the division by count holds. With a width of 10
    // over 4 columns, column 0 takes pixels 0 to 2 and column 1 takes 2 to 4.
    for (let y = Math.floor((row * height) / ROWS); y < ((row + 1) * height) / ROWS; y++) {
      for (let x = Math.floor((column * width) / COLUMNS); x < ((column + 1) * width) / COLUMNS; x++) {
        sum += Number(isInk(left + x, top + y));
        count++;
      }
    }
    return sum / count;
  });
  // The grid stretches every glyph to the same size, so aspect is what still tells a narrow one
  // from a wide one.
  return { aspect: width / height, ink };
}

/**
 * The logarithm makes twice as wide cost the same as half as wide, about 4.8 either way.
 */
const unlike = (one: Shape, other: Shape): number =>
  one.ink.reduce((sum, ink, cell) => sum + (ink - other.ink[cell]) ** 2, 0) +
  10 * Math.log(one.aspect / other.aspect) ** 2;

const mean = (values: number[]): number => values.reduce((sum, value) => sum + value, 0) / values.length;

/** Gathers shapes around a few middle ones, first those that differ most. */
function formsOf(shapes: Shape[]): Shape[] {
  // Needs at least one shape. With fewer than six different ones, the loop below fills up with
  // repeats.
  const forms = [shapes[0]];
  const away = (shape: Shape) => Math.min(...forms.map((form) => unlike(shape, form)));
  while (forms.length < FORMS)
    forms.push(shapes.reduce((best, shape) => (away(shape) > away(best) ? shape : best)));
  for (let pass = 0; pass < PASSES; pass++) {
    const groups = forms.map((): Shape[] => []);
    for (const shape of shapes) {
      const costs = forms.map((form) => unlike(shape, form));
      // On a tie the first form takes the shape, so a repeated form ends up with an empty group.
      groups[costs.indexOf(Math.min(...costs))].push(shape);
    }
    groups.forEach((group, k) => {
      // An empty group keeps its form; its mean would be 0 / 0 and spoil every later comparison.
      if (group.length === 0) return;
      const ink = forms[k].ink.map((_, cell) => mean(group.map((shape) => shape.ink[cell])));
      forms[k] = { aspect: mean(group.map(({ aspect }) => aspect)), ink };
    });
  }
  return forms;
}

const faces = trainingFaces();
const table = [...CHARACTERS].map((character) => {
  const shapes = faces.map((face) => shapeOf(character, face)).filter((shape) => shape !== null);
  // Nine as the top value keeps each cell to one character, so a cell's place in the string is its
  // place in the grid: a share of 0.5 becomes 5.
  const forms = formsOf(shapes).map(
    ({ aspect, ink }) => `${aspect.toFixed(2)} ${ink.map((share) => Math.round(9 * share)).join('')}`,
  );
  return [character, forms];
});
const file = new URL('../../app/recognition/page-reader/shapes.json', import.meta.url);
writeFileSync(file, `${JSON.stringify(Object.fromEntries(table), null, 2)}\n`);
