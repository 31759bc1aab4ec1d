import { bestClass } from '../../cells/model.ts';
import { LETTERS } from '../../colour/codes.ts';

/** What the line model can answer, in its order: "?" is any other character, the first one is no character at all. */
export const CHARACTERS = `_${LETTERS}0123456789()x ?`;

export interface ReadLine {
  text: string;
  /** The probability that the line says just this, 0 to 1. */
  sure: number;
  /** The probability that it says another text; may be 0 where that is surely below `least`. */
  chanceOf(text: string, least?: number): number;
}

const CLASSES = CHARACTERS.length;
const AIR = CHARACTERS.indexOf(' ');

/** Turns the model's scores for the steps of one line into probabilities. */
export function sharesOf(scores: Float32Array): Float32Array {
  const shares = scores.slice();
  for (let at = 0; at < shares.length; at += CLASSES) {
    const top = shares[at + bestClass(shares, at, CLASSES)];
    let sum = 0;
    for (let i = at; i < at + CLASSES; i++) {
      shares[i] = Math.exp(shares[i] - top);
      sum += shares[i];
    }
    for (let i = at; i < at + CLASSES; i++) shares[i] /= sum;
  }
  return shares;
}

/** The likeliest character of every step; one that goes on over several steps is written once. */
export function spell(shares: Float32Array): ReadLine {
  const characters: number[] = [];
  let last = 0;
  for (let at = 0; at < shares.length; at += CLASSES) {
    const best = bestClass(shares, at, CLASSES);
    if (best && best !== last) characters.push(best);
    last = best;
  }
  const text = characters
    .map((character) => CHARACTERS[character])
    .join('')
    .trim();
  return { text, sure: chanceOf(text, shares), chanceOf: (other, least) => chanceOf(other, shares, least) };
}

/**
 * The probability that a line says a text. Adds up all the ways in which the steps could spell it: where one character
 * ends and the next begins is often open, and says nothing against the text. Nor does air around it.
 */
export function chanceOf(text: string, shares: Float32Array, least = 0): number {
  for (const character of least ? text : '') if (seenOf(character, shares) < least) return 0;
  // Between any two characters, before the first and after the last one there may be steps without any.
  const written = [...text].flatMap((character) => [CHARACTERS.indexOf(character), 0]);
  const path = text ? [0, AIR, 0, ...written, AIR, 0] : [0, AIR, 0];
  const skips = path.map((character, i) => i > 1 && character > 0 && character !== path[i - 2]);
  const ways = path.map((_, i) => Number(i === 0 || (i === 2 && text !== '')));
  for (let at = 0; at < shares.length; at += CLASSES) {
    // Backwards, so that each place finds what the step before left.
    for (let i = path.length - 1; i >= 0; i--) {
      const before = ways[i] + (i > 0 ? ways[i - 1] : 0) + (skips[i] ? ways[i - 2] : 0);
      ways[i] = before * shares[at + path[i]];
    }
  }
  return ways.slice(-4).reduce((sum, way) => sum + way, 0);
}

/** A text is no likelier than that one of its characters stands anywhere in the line. */
function seenOf(character: string, shares: Float32Array): number {
  let seen = 0;
  for (let at = CHARACTERS.indexOf(character); at < shares.length; at += CLASSES) seen += shares[at];
  return seen;
}

/** What may yet become a code, a quantity, or both: "E1", "E12 (2", "x1". */
const BEGINNING = new RegExp(
  `^ ?(?:[${LETTERS}](?:\\d{1,2}(?:(?: |(?= *[x(]))x? ?\\(?\\d{0,5}\\)? ?)?)?|x? ?\\(?\\d{0,5}\\)? ?)$`,
);
/** Texts kept at each step. */
const KEPT = 12;
const UNLIKELY = 0.002;

/** How its steps could end: after a character, or after a pause that parts it from an equal one. */
interface Ways {
  paused: number;
  written: number;
}

const total = ({ paused, written }: Ways): number => paused + written;

/** The likeliest texts that a legend's line can say, with their probabilities. */
export function likelyEntries(shares: Float32Array): Map<string, number> {
  let texts = new Map<string, Ways>([['', { paused: 1, written: 0 }]]);
  for (let at = 0; at < shares.length; at += CLASSES) {
    const next = new Map<string, Ways>();
    const likely = likelyAt(shares, at);
    for (const [text, { paused, written }] of texts) {
      const last = CHARACTERS.indexOf(text.slice(-1));
      addWays(next, text, (paused + written) * shares[at], text ? written * shares[at + last] : 0);
      for (const character of likely) {
        const longer = text + CHARACTERS[character];
        if (!BEGINNING.test(longer)) continue;
        const before = character === last && text ? paused : paused + written;
        addWays(next, longer, 0, before * shares[at + character]);
      }
    }
    texts = new Map([...next].sort((a, b) => total(b[1]) - total(a[1])).slice(0, KEPT));
  }
  const entries = new Map<string, number>();
  for (const [text, ways] of texts) {
    const said = text.trim();
    entries.set(said, (entries.get(said) ?? 0) + total(ways));
  }
  return entries;
}

/** The characters that a step may show. */
function likelyAt(shares: Float32Array, at: number): number[] {
  const likely: number[] = [];
  for (let character = 1; character < CLASSES; character++) {
    if (shares[at + character] >= UNLIKELY) likely.push(character);
  }
  return likely;
}

function addWays(texts: Map<string, Ways>, text: string, paused: number, written: number): void {
  const ways = texts.get(text);
  if (!ways) texts.set(text, { paused, written });
  else {
    ways.paused += paused;
    ways.written += written;
  }
}
