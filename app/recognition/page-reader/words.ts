import { GLYPHS, glyph } from './font.ts';
import { type Frame, findPrint, type Piece, type Pixels, type Print, pieceOf, runsOf } from './print.ts';

/** Cost a character and pixel, above which a word wasn't read … */
const MOST_COST = 0.18;
/** … and by which it must lead the next best. A wrong code would colour its cell without a trace. */
const LEAST_LEAD = 0.006;
const [LEAST_SHARE, MOST_SHARE] = [0.015, 0.8];
const LEAST_SIDE = 4;
const LEAST_SPAN = 3;
const LEAST_ROWS = 3;
/** From this brightness of the ground on, thin strokes fade at their edges. */
const BRIGHT = 200;
const MISSING_ON_BRIGHT = 0.7;

/** How often a reading ended in which way. */
export type Outcomes = Map<string, number>;

export interface WordReader {
  /** The one word of the vocabulary that is printed in the frame, or null. */
  read(picture: Pixels, frame: Frame): string | null;
  readPrint(print: Print | null): string | null;
  outcomes: Outcomes;
}

/** Reads the codes that stand in cells and swatches. They have 2 to 4 characters. */
export function createWordReader(codes: readonly string[]): WordReader {
  const words = wordsOf(codes);
  const vocabulary = new Map(
    [2, 3, 4].map((length) => [length, words.filter((word) => word.length === length)]),
  );
  const lengths = [...vocabulary.keys()].filter((length) => vocabulary.get(length)?.length);
  const outcomes: Outcomes = new Map();
  const end = (outcome: string): null => {
    outcomes.set(outcome, (outcomes.get(outcome) ?? 0) + 1);
    return null;
  };

  function readPrint(print: Print | null): string | null {
    if (!print) return end('flat');
    if (print.share < LEAST_SHARE) return end('too little ink');
    if (print.share > MOST_SHARE) return end('too much ink');
    const runs = runsOf(print.columns);
    const [left, right] = [runs[0][0], runs[runs.length - 1][1]];
    if (right - left < LEAST_SPAN) return end('too narrow');
    const splits = splitsOf(print, runs, left, right, lengths);
    const { word, cost, lead } = bestWord(print, splits, vocabulary);
    if (!word) return end('no candidate');
    if (cost > MOST_COST) return end('unlike any code');
    if (lead < LEAST_LEAD) return end('like several codes');
    end('read');
    return word;
  }

  return {
    outcomes,
    readPrint,
    read: (picture, frame) =>
      Math.min(frame.width, frame.height) < LEAST_SIDE
        ? end('too small')
        : readPrint(findPrint(picture, frame)),
  };
}

/** Names with other characters than the font's, such as hyphens, can't be read. */
function wordsOf(codes: readonly string[]): string[] {
  const isWord = (code: string) =>
    code.length >= 2 && code.length <= 4 && [...code].every((character) => GLYPHS.includes(character));
  return [...new Set(codes.map((code) => code.toUpperCase()))].filter(isWord);
}

/** The ways in which the print may fall into characters: at its gaps, and where they may touch. */
function splitsOf(
  print: Print,
  runs: [number, number][],
  left: number,
  right: number,
  lengths: number[],
): Piece[][] {
  const splits: Piece[][] = [];
  const add = (cuts: [number, number][]) => {
    const pieces = cuts.map(([from, to]) => pieceOf(print, from, to, LEAST_ROWS));
    if (pieces.every((piece) => piece !== null)) splits.push(pieces);
  };
  if (runs.length >= 2 && runs.length <= 4) add(runs);
  const span = right - left;
  for (const length of lengths) {
    if (span < 2 * length || runs.length === length) continue;
    const even = Array.from({ length: length + 1 }, (_, k) => left + Math.round((k * span) / length));
    const valleys = valleyCuts(print, left, right, length);
    add(between(even));
    if (valleys?.some((cut, k) => cut !== even[k])) add(between(valleys));
  }
  return splits;
}

const between = (cuts: number[]): [number, number][] =>
  cuts.slice(1).map((cut, k): [number, number] => [cuts[k], cut]);

/** Cuts where the print is thinnest, near where equal characters would meet. */
function valleyCuts({ columns }: Print, left: number, right: number, length: number): number[] | null {
  const span = right - left;
  const reach = Math.max(1, Math.round(span / (3 * length)));
  const cuts = [left];
  for (let k = 1; k < length; k++) {
    const ideal = left + Math.round((k * span) / length);
    let cut = -1;
    for (let x = Math.max(left + 1, ideal - reach); x <= Math.min(right - 2, ideal + reach); x++) {
      if (cut < 0 || columns[x] < columns[cut]) cut = x;
    }
    if (cut < 0 || cut - cuts[k - 1] < 2) return null;
    cuts.push(cut);
  }
  return [...cuts, right];
}

function bestWord(print: Print, splits: Piece[][], vocabulary: Map<number, string[]>) {
  const costs = new Map<string, number>();
  for (const pieces of splits) {
    const known = pieces.map(() => new Map<string, number>());
    for (const word of vocabulary.get(pieces.length) ?? []) {
      let sum = 0;
      for (let k = 0; k < pieces.length; k++) {
        const character = word[k];
        let cost = known[k].get(character);
        if (cost === undefined) {
          cost = characterCost(print, pieces[k], character);
          known[k].set(character, cost);
        }
        sum += cost;
      }
      const cost = sum / pieces.length;
      if (cost < (costs.get(word) ?? Number.POSITIVE_INFINITY)) costs.set(word, cost);
    }
  }
  let [word, cost, next] = ['', Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (const [candidate, price] of costs) {
    if (price < cost) [word, cost, next] = [candidate, price, cost];
    else if (price < next) next = price;
  }
  return { word, cost, lead: next - cost };
}

/**
 * How unlike a character what was printed is, at the best of nine places. Print bolder than the font costs nothing, but
 * strokes that are missing do: else an M would pass for an H.
 */
function characterCost(print: Print, piece: Piece, character: string): number {
  const width = piece.right - piece.left;
  const height = piece.bottom - piece.top;
  const { plain, bold } = scaled(character, width, height);
  const missing = print.ground > BRIGHT ? MISSING_ON_BRIGHT : 1;
  let best = Number.POSITIVE_INFINITY;
  for (let dy = -1; dy <= 1; dy++) {
    for (let dx = -1; dx <= 1; dx++) {
      let sum = 0;
      for (let y = 0; y < height && sum < best; y++) {
        const isRowInside = y + dy >= 0 && y + dy < height;
        const row = (piece.top + y + dy) * print.width + piece.left + dx;
        for (let x = 0; x < width; x++) {
          const isInside = isRowInside && x + dx >= 0 && x + dx < width;
          const at = y * width + x;
          if (isInside && print.mask[row + x]) {
            if (!bold[at]) sum++;
          } else if (plain[at]) sum += missing;
        }
      }
      if (sum < best) best = sum;
    }
  }
  return best / (width * height);
}

interface Template {
  plain: Uint8Array;
  /** One pixel wider on every side. */
  bold: Uint8Array;
}

const templates = new Map<string, Template>();

/** A glyph as large as what was printed. A chart has few sizes, so each is made once. */
function scaled(character: string, width: number, height: number): Template {
  const key = `${character}${width},${height}`;
  const known = templates.get(key);
  if (known) return known;
  const form = glyph(character);
  const plain = new Uint8Array(width * height);
  for (let y = 0; y < height; y++) {
    const row = Math.floor(((y + 0.5) * form.height) / height) * form.width;
    for (let x = 0; x < width; x++) {
      plain[y * width + x] = form.ink[row + Math.floor(((x + 0.5) * form.width) / width)];
    }
  }
  const bold = plain.map((_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)];
    for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
      for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++) {
        if (plain[row * width + column]) return 1;
      }
    }
    return 0;
  });
  const template = { plain, bold };
  templates.set(key, template);
  return template;
}
