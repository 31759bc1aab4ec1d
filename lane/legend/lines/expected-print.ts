import { boxSize } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { maySayCount } from './borne-out.ts';
import { type Wording, wordsOf } from './wording.ts';

/** A code with just the grid's count needs hardly be seen: other print is less like it by far. */
const ENOUGH = 0.001;
/** The shorter a text, the sooner noise looks like it. */
const ENOUGH_ALONE = 0.05;
/** Trying every code on every line would take longer than reading them. */
const MOST_CODES = 12;
const MOST_LINES = 24;

/**
 * Makes sense of lines that say neither code nor quantity: a legend names the grid's colours with their counts, so what
 * is left to be named tells what such a line may say.
 */
export function readAsExpected(lines: readonly Wording[], counts: ReadonlyMap<string, number>): Wording[] {
  const named = new Set(lines.map(({ text }) => wordsOf(text).code));
  const open = [...counts].filter(([code]) => !named.has(code));
  if (!open.length || open.length > MOST_CODES) return [...lines];
  const height = upperMedian(lines.filter(({ text }) => wordsOf(text).code).map((line) => boxSize(line).h));
  const isAlike = (line: Wording) => Math.abs(boxSize(line).h - height) <= 0.35 * height;
  const isUnclear = ({ text }: Wording) => {
    const { code, quantity } = wordsOf(text);
    return code === null && quantity === null && text !== '';
  };
  const unclear = lines.filter((line) => isUnclear(line) && isAlike(line)).slice(0, MOST_LINES);
  const names = open.flatMap(([code]) => formsOf(code));
  const entries = open.flatMap(([code, count]) => entriesOf(code, count));
  const meant = new Map(
    unclear.map((line) => [line, likeliest(line, entries, ENOUGH) ?? likeliest(line, names, ENOUGH_ALONE)]),
  );
  return lines.map((line) => {
    const found = meant.get(line);
    return found ? { ...line, ...found } : line;
  });
}

/** Reads a line that stands where a colour must have its quantity: hardly legible, it may still be like the grid's count. */
export function readAsCount(line: Wording, code: string, count: number | undefined): Wording {
  if (count === undefined) return line;
  const found = likeliest(line, [...amounts(count), ...entriesOf(code, count)], 0);
  const reading = wordsOf(line.text).quantity === null ? 0 : line.sure;
  return found && maySayCount(found.sure, reading) ? { ...line, ...found } : line;
}

const formsOf = (code: string) => (code.length === 2 ? [code, `${code[0]}0${code[1]}`] : [code]);
const amounts = (count: number) => [`${count}`, `x${count}`, `(${count})`];
const entriesOf = (code: string, count: number) =>
  formsOf(code).flatMap((name) => [
    `${name} x${count}`,
    `${name} ${count}`,
    `${name}(${count})`,
    `${name} (${count})`,
  ]);

/** The likeliest of some texts, when the line may say that at all. */
function likeliest(
  line: Wording,
  texts: readonly string[],
  enough: number,
): { text: string; sure: number } | null {
  let best: { text: string; sure: number } | null = null;
  for (const text of texts) {
    const sure = line.chanceOf(text, enough);
    if (sure >= enough && sure > (best?.sure ?? 0)) best = { text, sure };
  }
  return best;
}
