import { glyph } from './font.ts';
import { type Piece, type Print, pieceOf, runsOf } from './print.ts';

const LEAST_ROWS = 3;
const LEAST_SPAN = 3;
/** From this brightness of the ground on, thin strokes fade at their edges. */
const BRIGHT = 200;
const MISSING_ON_BRIGHT = 0.7;

/** "B5" may be printed as "B05". */
const formsOfCode = (code: string): string[] =>
  /^[A-Z]\d$/.test(code) ? [code, `${code[0]}0${code[1]}`] : [code];

/** How unlike each of some codes the print is, a character and pixel: 0 for the same, near 1 for nothing in common. */
export function codeCosts(print: Print, codes: readonly string[]): Map<string, number> {
  const costs = new Map<string, number>();
  const runs = runsOf(print.columns);
  const [left, right] = [runs[0][0], runs[runs.length - 1][1]];
  if (right - left < LEAST_SPAN) return costs;
  for (const pieces of splitsOf(print, runs, left, right, [2, 3])) {
    const known = pieces.map(() => new Map<string, number>());
    const costAt = (k: number, character: string): number => {
      const cost = known[k].get(character) ?? characterCost(print, pieces[k], character);
      known[k].set(character, cost);
      return cost;
    };
    for (const code of codes) {
      for (const form of formsOfCode(code)) {
        if (form.length !== pieces.length) continue;
        const cost = pieces.reduce((sum, _, k) => sum + costAt(k, form[k]), 0) / pieces.length;
        if (cost < (costs.get(code) ?? Number.POSITIVE_INFINITY)) costs.set(code, cost);
      }
    }
  }
  return costs;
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
