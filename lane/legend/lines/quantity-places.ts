import type { PixelBox } from '../../image/pixel-box.ts';
import { type Draft, height, middle, sharesRow } from './entry.ts';
import { type Wording, wordsOf } from './wording.ts';

/** Where a legend may print quantities, seen from an entry: how far off one is, or null when it isn't there. */
type Place = (entry: Draft, quantity: Wording, entries: readonly Draft[]) => number | null;

/** Right of the entry, with no other entry between. */
const besideOnPaper: Place = ({ line, box }, quantity, entries) => {
  if (quantity.on !== null || quantity.x0 <= line.x1 || !sharesRow(line, quantity)) return null;
  const isCut = entries.some(
    (other) => other.box.x0 > box.x1 && other.box.x0 < quantity.x0 && sharesRow(other.line, line),
  );
  return isCut ? null : quantity.x0 - line.x1;
};

/** Whether a quantity stands behind the next code of the same row. */
const isBehindNext = ({ line }: Draft, quantity: Wording, entries: readonly Draft[]): boolean =>
  entries.some(
    (other) => other.line.x0 > line.x1 && other.line.x1 <= quantity.x0 && sharesRow(other.line, line),
  );

const onSameBlock: Place = (entry, quantity, entries) => {
  const { line, block } = entry;
  // Of a block as pale as the paper only the print is known.
  if (!block) return besideOnPaper(entry, quantity, entries) ?? under(line, line, quantity);
  if (quantity.on !== block) return null;
  if (!sharesRow(quantity, line)) return aside(quantity, line);
  // Bars of like colours may be taken for one block: what stands before the code, or behind the next, is a neighbour's.
  const isOthers = quantity.x1 < line.x0 || isBehindNext(entry, quantity, entries);
  return isOthers ? null : Math.abs(quantity.x0 - line.x1);
};

const aside = (a: PixelBox, b: PixelBox) => Math.abs(middle(a.x0, a.x1) - middle(b.x0, b.x1));

/** How far off a quantity is that stands on paper under `upper`, in the middle of the code's line. */
function under(
  line: PixelBox,
  upper: PixelBox,
  quantity: Wording,
  reach = 2.6 * height(line),
): number | null {
  const gap = quantity.y0 - upper.y1;
  const isUnder = quantity.on === null && gap > 0 && gap < reach;
  return isUnder && aside(quantity, line) <= 1.2 * height(line) ? gap + aside(quantity, line) : null;
}

const below: Place = ({ line, block }, quantity, entries) => {
  // A block as pale as the paper ends where the others of its row do.
  const beside = entries.find((other) => other.block && sharesRow(other.line, line));
  const upper = block ?? beside?.block;
  if (!upper) return under(line, line, quantity);
  // Some legends leave much room under their blocks, but none puts other colours there.
  const isCut = entries.some(
    ({ box }) => box.y0 > upper.y1 && box.y1 < quantity.y0 && box.x0 <= quantity.x1 && box.x1 >= quantity.x0,
  );
  return isCut ? null : under(line, upper, quantity, Math.max(2.6 * height(line), 3.5 * height(upper)));
};

/** Under a code that stands beside its block. */
const underCode: Place = ({ line }, quantity) => (line.on ? null : under(line, line, quantity));

const above: Place = ({ line }, quantity) => under(quantity, quantity, line);

/** The rest of the code's line of print, or on its block. */
const close: Place = (entry, quantity, entries) => {
  const { line } = entry;
  const gap = quantity.x0 - line.x1;
  const goesOn = quantity.on === line.on && gap > 0 && gap < 2.5 * height(line) && sharesRow(line, quantity);
  return goesOn ? gap : onSameBlock(entry, quantity, entries);
};

/** Brackets reach above and below the letters. */
const HIGHEST_BRACKET = 1.9;

/**
 * Quantities stand in the same place for all entries of a legend: the one where most have one, above all one that
 * `counts`, how often the grid shows each code, bears out.
 */
export function assignQuantities(
  entries: readonly Draft[],
  quantities: readonly Wording[],
  counts: ReadonlyMap<string, number>,
): void {
  const free = quantities.filter(({ of }) => !of);
  const apart = entries.filter(({ quantity }) => quantity === null);
  // Where most quantities were read with their codes, the others must stand as close.
  const places =
    apart.length < 0.5 * entries.length ? [close] : [onSameBlock, below, underCode, besideOnPaper, above];
  for (const entry of entries) {
    const own = quantities.find(({ of }) => of === entry.line);
    if (own) giveQuantity(entry, own);
  }
  const open = apart.filter(({ quantity }) => quantity === null);
  const isBorneOut = ([{ code }, { text }]: [Draft, Wording]) => wordsOf(text).quantity === counts.get(code);
  let best = { pairs: new Map<Draft, Wording>(), worth: 0 };
  for (const distanceAt of places) {
    const pairs = pairsAt(distanceAt, open, free, entries);
    const worth = pairs.size + [...pairs].filter(isBorneOut).length;
    if (worth > best.worth) best = { pairs, worth };
  }
  for (const [entry, quantity] of best.pairs) giveQuantity(entry, quantity);
}

/** The quantities that stand at one place of their entries, each given to the nearest. */
function pairsAt(
  distanceAt: Place,
  open: readonly Draft[],
  quantities: readonly Wording[],
  entries: readonly Draft[],
): Map<Draft, Wording> {
  const pairs = open.flatMap((entry) =>
    quantities.flatMap((quantity) => {
      const distance = distanceAt(entry, quantity, entries);
      // A rule or a bracket of the page may look like a 1, but isn't as high as the legend's print.
      const size = height(quantity) / height(entry.line);
      const highest = quantity.text.includes('(') ? HIGHEST_BRACKET : 1.45;
      return distance === null || size < 0.6 || size > highest ? [] : [{ entry, quantity, distance }];
    }),
  );
  pairs.sort((a, b) => a.distance - b.distance);
  const found = new Map<Draft, Wording>();
  const taken = new Set<Wording>();
  for (const { entry, quantity } of pairs) {
    if (found.has(entry) || taken.has(quantity)) continue;
    found.set(entry, quantity);
    taken.add(quantity);
  }
  return found;
}

function giveQuantity(entry: Draft, line: Wording): void {
  entry.quantity = wordsOf(line.text).quantity;
  entry.quantitySure = line.sure;
  entry.quantityLine = line;
}
