import { type Piece, type Print, pieceOf, runsOf } from './print.ts';
import { COLUMNS, ROWS, type Shape, shapesOf } from './shapes.ts';

const LEAST_ROWS = 3;
const LEAST_SPAN = 3;

/** "B5" may be printed as "B05". */
const formsOfCode = (code: string): string[] =>
  /^[A-Z]\d$/.test(code) ? [code, `${code[0]}0${code[1]}`] : [code];

/** How unlike each of some codes the print is: 0 for the same, near 1 for nothing in common. */
export function codeCosts(print: Print, codes: readonly string[]): Map<string, number> {
  const costs = new Map<string, number>();
  const runs = runsOf(print.columns);
  const [left, right] = [runs[0][0], runs[runs.length - 1][1]];
  if (right - left < LEAST_SPAN) return costs;
  for (const pieces of splitsOf(print, runs, left, right, [2, 3])) {
    const seen = pieces.map((piece) => shapeOf(print, piece));
    const known = pieces.map(() => new Map<string, number>());
    const costAt = (k: number, character: string): number => {
      const cost = known[k].get(character) ?? characterCost(seen[k], character);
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

/** What a character's proportions weigh beside its strokes: a narrow 1 fills its box like a wide I. */
const ASPECT_WEIGHT = 0.35;

/** How unlike a character what was printed is, in the form that comes nearest. */
function characterCost(seen: Shape, character: string): number {
  let best = Number.POSITIVE_INFINITY;
  for (const form of shapesOf(character)) {
    const stretched = 1 - Math.min(form.aspect / seen.aspect, seen.aspect / form.aspect);
    best = Math.min(best, 1 - likeness(form.ink, seen.ink) + ASPECT_WEIGHT * stretched);
  }
  return best;
}

/** How well two spreads of ink go together, from -1 to 1; bold and blurred print is as like as sharp and thin one. */
function likeness(one: readonly number[], other: readonly number[]): number {
  let [sum, squares, otherSum, otherSquares, products] = [0, 0, 0, 0, 0];
  for (let part = 0; part < one.length; part++) {
    sum += one[part];
    squares += one[part] ** 2;
    otherSum += other[part];
    otherSquares += other[part] ** 2;
    products += one[part] * other[part];
  }
  const spread = squares - sum ** 2 / one.length;
  const otherSpread = otherSquares - otherSum ** 2 / one.length;
  // A bare stroke fills its box evenly: it is like another one, and unlike all else.
  if (Math.min(spread, otherSpread) < EVEN) return Math.max(spread, otherSpread) < EVEN ? 1 : UNLIKE;
  return (products - (sum * otherSum) / one.length) / Math.sqrt(spread * otherSpread);
}

const EVEN = 0.5;
const UNLIKE = 0.4;

function shapeOf({ cover, width }: Print, { left, right, top, bottom }: Piece): Shape {
  const ink = new Array<number>(COLUMNS * ROWS).fill(0);
  const across = COLUMNS / (right - left);
  const down = ROWS / (bottom - top);
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) {
      const covered = cover[y * width + x];
      if (covered === 0) continue;
      forParts((y - top) * down, down, (row, high) => {
        forParts((x - left) * across, across, (column, wide) => {
          ink[row * COLUMNS + column] += high * wide * covered;
        });
      });
    }
  }
  return { aspect: (right - left) / (bottom - top), ink };
}

/** The whole parts that a stretch lies in, each with the length that it covers there. */
function forParts(from: number, length: number, use: (part: number, covered: number) => void): void {
  const to = from + length;
  for (let part = Math.floor(from); part < to - 1e-9; part++) {
    use(part, Math.min(to, part + 1) - Math.max(from, part));
  }
}
