import { LETTERS } from '../../lane/colour/codes.ts';
import type { PixelBox } from '../../lane/image/pixel-box.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { enlargedCrop, type Scale, textInput, textWidth } from '../../lane/text/read.ts';
import { drawAnyChart } from '../charts/any-chart.ts';
import type { Face } from '../charts/fonts.ts';
import { legendPhrase, titlePhrase } from '../charts/phrases.ts';
import { printLine } from '../charts/print-line.ts';
import type { Random } from '../charts/random.ts';
import { sentSwatches, WAYS } from '../charts/swatches.ts';
import { type Chart, legibility } from '../charts/truth.ts';
import { ANY, answersAt, classIn } from './line-steps.ts';
import { stream } from './stream.ts';

/** What the phone's text model can answer, the space last; "?" is any other character. Its dictionary says the same. */
const CHARACTERS = `_${LETTERS}0123456789x()/[]色颗共.:-? `;
const SPACE = CHARACTERS.length - 1;
const LONGEST = 30;
/** The model takes crops of 48 rows and up to 320 columns, and answers for every fourth column. */
const [ROWS, COLUMNS] = [48, 320];
const STEPS = COLUMNS / 4;
/** Half of what the engine cuts of a cell, as a share of the cell. */
const CELL_REACH = [0.39, 0.39, 0.39, 0.36, 0.5];
const RULER_REACH = 0.46;
const CELLS_A_CHART = 160;

const enlarged = (random: Random): Scale => random.pick([false, false, false, true, 3]);

/** A crop as the model takes it, after its text and what to say at each step. */
function record(
  { rgb, w }: PixelImage,
  box: PixelBox,
  text: string,
  steps: Uint8Array,
  scale: Scale,
): Uint8Array {
  const crop = enlargedCrop({ rgb, w }, box, scale);
  const columns = Math.min(COLUMNS, textWidth(crop.box));
  const { data } = textInput(crop);
  const label = [...text.replace(/ +/g, ' ').trim()].map(classIn(CHARACTERS));
  const header = 2 + LONGEST + STEPS;
  const bytes = new Uint8Array(header + 3 * ROWS * columns);
  bytes.set([label.length, columns >> 2, ...label]);
  bytes.set(steps, 2 + LONGEST);
  for (let line = 0; line < 3 * ROWS; line++) {
    for (let x = 0; x < columns; x++) {
      bytes[header + line * columns + x] = Math.round(127.5 * (data[line * COLUMNS + x] + 1));
    }
  }
  return bytes;
}

function cutLine(random: Random, face: Face): Uint8Array {
  const text = (random.chance(0.15) ? titlePhrase(random) : legendPhrase(random)).slice(0, LONGEST);
  const { picture, box, places } = printLine(random, face, text);
  const cut = {
    x0: Math.max(0, box.x0),
    y0: Math.max(0, box.y0),
    x1: Math.min(picture.w - 1, box.x1),
    y1: Math.min(picture.h - 1, box.y1),
  };
  const shown = Math.min(COLUMNS, textWidth(cut)) / (cut.x1 - cut.x0 + 1);
  const steps = answersAt(
    [...text].map(classIn(CHARACTERS)),
    places.map((x) => ((x - cut.x0) * shown) / 4),
    STEPS,
    SPACE,
  );
  return record(picture, cut, text, steps, enlarged(random));
}

const UNPLACED = new Uint8Array(STEPS).fill(ANY);

/** A chart's cells and the numbers beside them, cut as the engine does. */
function* cutCells(random: Random, { picture, truth }: Chart): Generator<Uint8Array> {
  const { lattice, codes, padded, print, rulers } = truth;
  const { originX, originY, pitchX, pitchY, cols, rows } = lattice;
  const reach = random.pick(CELL_REACH) * Math.min(pitchX, pitchY);
  const slip = () => random.normal(0.03);
  const boxAt = (column: number, row: number, half: number): PixelBox | null => {
    const x = originX + (column + 0.5 + slip()) * pitchX;
    const y = originY + (row + 0.5 + slip()) * pitchY;
    const box = {
      x0: Math.max(0, Math.round(x - half)),
      y0: Math.max(0, Math.round(y - half)),
      x1: Math.min(picture.w - 1, Math.round(x + half)),
      y1: Math.min(picture.h - 1, Math.round(y + half)),
    };
    return box.x1 > box.x0 + 3 && box.y1 > box.y0 + 3 ? box : null;
  };
  const share = CELLS_A_CHART / codes.length;
  for (const [i, code] of codes.entries()) {
    if (!random.chance(code ? share : share / 6)) continue;
    // What nobody can read teaches little but to guess.
    if (code && (!print || random.chance((0.85 - legibility(print, code)) / 0.3))) continue;
    const box = boxAt(i % cols, Math.floor(i / cols), reach);
    const number = code?.slice(1) ?? '';
    const text = code ? code[0] + (padded ? number.padStart(2, '0') : number) : '';
    if (box) yield record(picture, box, text, UNPLACED, random.chance(0.15));
  }
  if (rulers.every !== 1) return;
  const sides = [
    rulers.top && { count: cols, at: (i: number) => [i, -1] },
    rulers.bottom && { count: cols, at: (i: number) => [i, rows] },
    rulers.left && { count: rows, at: (i: number) => [-1, i] },
    rulers.right && { count: rows, at: (i: number) => [cols, i] },
  ];
  for (const side of sides) {
    for (let n = 0; side && n < 10; n++) {
      const i = random.whole(0, side.count - 1);
      const [column, row] = side.at(i);
      const box = boxAt(column, row, RULER_REACH * Math.min(pitchX, pitchY));
      if (box) yield record(picture, box, String(i + 1), UNPLACED, random.chance(0.3));
    }
  }
}

await stream((random, faces) => {
  // Small charts full of different codes teach most; whole ones have the larger numbers on their rulers.
  const chart = random.chance(0.85)
    ? sentSwatches(random, faces, random.weighted(WAYS))
    : drawAnyChart(random, faces, { printed: true });
  const lines = Array.from({ length: 60 }, () => cutLine(random, random.pick(faces)));
  return [...cutCells(random, chart), ...lines];
});
