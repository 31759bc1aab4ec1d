import { LETTERS, normCode } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { MARD, nearestTwo } from '../colour/mard.ts';
import type { PixelBox } from '../glyph/ink.ts';
import { upperMedian } from '../math/numeric.ts';
import type { Block } from './blocks.ts';
import type { PrintedLine } from './print.ts';
import type { ReadLine } from './spell.ts';

/** A printed line with what it says. */
export type Wording = PrintedLine &
  ReadLine & {
    /** The code whose quantity the line must be, where its place tells. */
    of?: Wording;
  };

/** One colour of a legend. */
export interface LegendEntry {
  /** Normal form: "H2". */
  code: string;
  /** As printed; null where none was found or it can't be told. */
  quantity: number | null;
  /** The block's colour; null for print without a block. */
  colour: Rgb | null;
  box: PixelBox;
  /** How surely code and quantity were read, 0 to 1. */
  codeSure: number;
  quantitySure: number;
  /** The code's line of print, and the quantity's, which may be the same one. */
  line: Wording;
  quantityLine: Wording | null;
}

/** From here on a printed quantity is taken as read, whatever the grid shows. */
const SURE = 0.7;

/** An entry's quantity where it was surely read, or the grid shows as many; else null. */
export function readQuantity(
  { code, quantity, quantitySure }: LegendEntry,
  counts: ReadonlyMap<string, number>,
): number | null {
  return quantity === counts.get(code) || quantitySure >= SURE ? quantity : null;
}

export interface Words {
  code: string | null;
  quantity: number | null;
}

const ENTRY = new RegExp(`^([${LETTERS}]\\d{1,2})?(?:(^|[ ?]*[ ?(x]) *x? *\\(?(\\d{1,5})\\)?)?[ ?]*$`);

/** "H07 (12)" is a code and a quantity, "x12" a quantity; other print says neither. */
export function wordsOf(text: string): Words {
  const parts = ENTRY.exec(text);
  if (!parts) return { code: null, quantity: null };
  const [, code, , number] = parts;
  return { code: code ? normCode(code) : null, quantity: number ? Number(number) : null };
}

interface Draft extends LegendEntry {
  block: Block | null;
}

/**
 * Makes a legend of its print: every code with the quantity that stands where this legend puts quantities. `counts`
 * says how often the grid shows a code.
 */
export function composeEntries(
  lines: readonly Wording[],
  blocks: readonly Block[],
  counts: ReadonlyMap<string, number>,
): LegendEntry[] {
  const drafts: Draft[] = [];
  // A block with a code of its own is no other's.
  const named = new Set(lines.filter(({ text }) => wordsOf(text).code).map(({ on }) => on));
  const plain = blocks.filter((block) => !named.has(block));
  const quantities: Wording[] = [];
  for (const line of lines) {
    const { code, quantity } = wordsOf(line.text);
    if (code) {
      const block = line.on ?? blockBeside(line, plain);
      const { x0, x1, y0, y1 } = block ?? line;
      const [codeSure, quantitySure] = [line.sure, line.sure];
      drafts.push({
        code,
        quantity,
        colour: block?.colour ?? null,
        box: { x0, x1, y0, y1 },
        codeSure,
        quantitySure,
        line,
        quantityLine: quantity === null ? null : line,
        block,
      });
    } else if (quantity !== null) quantities.push(line);
  }
  settleCodes(drafts, counts);
  const entries = inLine(drafts, counts);
  assignQuantities(entries, quantities);
  for (const entry of entries) settleQuantity(entry, counts.get(entry.code));
  return oncePerCode(entries, counts).map(({ block, ...entry }) => entry);
}

/** A reading that the grid bears out counts when it is so likely; of all others each is rare. */
const POSSIBLE = 0.05;

/** Gives codes that the grid doesn't have, or that a surer line has, to one of the grid's that the line may say as well. */
function settleCodes(drafts: readonly Draft[], counts: ReadonlyMap<string, number>): void {
  const taken = new Map<string, Draft>();
  for (const draft of drafts) {
    const other = taken.get(draft.code);
    if (counts.has(draft.code) && (!other || draft.codeSure > other.codeSure)) taken.set(draft.code, draft);
  }
  const settled: Draft[] = [];
  for (const draft of drafts) {
    if (taken.get(draft.code) === draft) continue;
    // Large and small pictures of a page may both have shown the line.
    const same = settled.find(
      ({ line }) => line.x0 <= draft.line.x1 && draft.line.x0 <= line.x1 && sharesRow(line, draft.line),
    );
    if (same) {
      draft.code = same.code;
      continue;
    }
    const open = [...counts.keys()].filter((code) => !taken.has(code));
    const code =
      likelyCode(draft, open) ?? (draft.block && codeOfColour(draft.code, draft.block.colour, open));
    if (!code) continue;
    draft.code = code;
    taken.set(code, draft);
    settled.push(draft);
  }
}

function likelyCode({ line }: Draft, codes: readonly string[]): string | null {
  let best: { code: string | null; chance: number } = { code: null, chance: POSSIBLE };
  for (const code of codes) {
    const printed = code.length === 2 ? [code, `${code[0]}0${code[1]}`] : [code];
    for (const form of printed) {
      const chance = line.chanceOf(line.text.replace(/^[A-Z]\d+/, form));
      if (chance > best.chance) best = { code, chance };
    }
  }
  return best.code;
}

/** Tinted or badly lit paper shifts a block's colour by that much at most, but not nearer to other beads. */
const FARTHEST = 64;

/** Whether a block may show a code's bead. */
export function hasColourOf(code: string, colour: Rgb): boolean {
  const bead = MARD.get(code);
  return bead !== undefined && colourDistance(bead, colour) <= FARTHEST;
}

/** Of codes that differ from what was read in the letter or in the number, a block's colour tells the right one. */
export function codeOfColour(read: string, colour: Rgb, codes: readonly string[]): string | null {
  const isLike = (code: string) => code === read || code[0] === read[0] || code.slice(1) === read.slice(1);
  const beads = [read, ...codes].flatMap((code) => {
    const bead = isLike(code) && MARD.get(code);
    return bead ? [[code, bead] as const] : [];
  });
  const nearest = nearestTwo(beads, (bead) => colourDistance(bead, colour));
  if (!nearest || nearest.code === read || nearest.distance > FARTHEST) return null;
  return nearest.distance < 0.5 * nearest.second ? nearest.code : null;
}

/** Print that hardly looks like the grid's count still says it rather than any other number, each of which is rare. */
const LEAST_LIKE = 0.004;
const RARER = 10;

/** Whether a line may say a colour's own count, of which it has that chance, though it reads like another number. */
export const maySayCount = (chance: number, reading: number): boolean =>
  chance >= LEAST_LIKE && RARER * chance >= reading;

/**
 * Takes the grid's count for a quantity whose print may as well say that. "17" for 117 has lost a digit, and a single
 * digit tells too little to outdo a larger number.
 */
function settleQuantity(entry: Draft, count: number | undefined): void {
  const { quantity, quantityLine } = entry;
  if (!quantityLine || count === undefined || quantity === count) return;
  const text = quantityLine.text.replace(/\d+(?=\)?[ ?]*$)/, String(count));
  if (maySayCount(quantityLine.chanceOf(text), quantityLine.sure)) entry.quantity = count;
  else if (String(count).includes(String(quantity)) || (count >= 10 && (quantity ?? 0) < 10)) {
    entry.quantitySure = 0;
  }
}

const middle = (from: number, to: number) => (from + to) / 2;
const height = ({ y0, y1 }: PixelBox) => y1 - y0 + 1;

/** Whether two boxes stand side by side. */
const sharesRow = (a: PixelBox, b: PixelBox): boolean =>
  Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0) >= 0.5 * Math.min(height(a), height(b));

/** The plain block that a code on paper names: the one just left of it. */
function blockBeside(line: PixelBox, blocks: readonly Block[]): Block | null {
  const reach = 2 * height(line);
  const near = blocks.filter(
    (block) => block.x1 < line.x0 && line.x0 - block.x1 <= reach && sharesRow(block, line),
  );
  return near.reduce<Block | null>((best, block) => (best && best.x1 > block.x1 ? best : block), null);
}

/**
 * Leaves out codes that only look like a legend's: other print on the page. Print without a block counts where the
 * block is as pale as the paper, so it must stand in line with the others and name a colour of the grid.
 */
function inLine(drafts: readonly Draft[], counts: ReadonlyMap<string, number>): Draft[] {
  const withBlock = drafts.filter(({ block }) => block);
  const size = upperMedian(withBlock.map(({ line }) => height(line)));
  return drafts.filter(({ block, line, code, codeSure }) => {
    const isAlike = Math.abs(height(line) - size) <= 0.3 * size;
    if (block) return counts.has(code) || (MARD.has(code) && isAlike && codeSure >= 0.6);
    const hasNeighbour = withBlock.some(
      (other) =>
        Math.abs(middle(line.y0, line.y1) - middle(other.line.y0, other.line.y1)) < 0.35 * size ||
        Math.abs(middle(line.x0, line.x1) - middle(other.line.x0, other.line.x1)) < size,
    );
    return counts.has(code) && (withBlock.length === 0 || (isAlike && hasNeighbour));
  });
}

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

/** The rest of the code's line of print, or on its block. */
const close: Place = (entry, quantity, entries) => {
  const { line } = entry;
  const gap = quantity.x0 - line.x1;
  const goesOn = quantity.on === line.on && gap > 0 && gap < 2.5 * height(line) && sharesRow(line, quantity);
  return goesOn ? gap : onSameBlock(entry, quantity, entries);
};

/** Brackets reach above and below the letters. */
const HIGHEST_BRACKET = 1.9;

/** Quantities stand in the same place for all entries of a legend: the one where most have one. */
function assignQuantities(entries: readonly Draft[], quantities: readonly Wording[]): void {
  const free = quantities.filter(({ of }) => !of);
  for (const entry of entries) {
    const own = quantities.find(({ of }) => of === entry.line);
    if (own) giveQuantity(entry, own);
  }
  const open = entries.filter(({ quantity }) => quantity === null);
  // Where most quantities were read with their codes, the others must stand as close.
  const places = open.length < 0.5 * entries.length ? [close] : [onSameBlock, below, besideOnPaper];
  let best: Map<Draft, Wording> = new Map();
  for (const distanceAt of places) {
    const pairs = open.flatMap((entry) =>
      free.flatMap((quantity) => {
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
    if (found.size > best.size) best = found;
  }
  for (const [entry, quantity] of best) giveQuantity(entry, quantity);
}

function giveQuantity(entry: Draft, line: Wording): void {
  entry.quantity = wordsOf(line.text).quantity;
  entry.quantitySure = line.sure;
  entry.quantityLine = line;
}

/** Of several entries under one code the one stays that the grid bears out, or the surest. */
function oncePerCode(entries: readonly Draft[], counts: ReadonlyMap<string, number>): Draft[] {
  const codes = new Set(entries.map(({ code }) => code));
  return [...codes].map((code) => {
    const own = entries.filter((entry) => entry.code === code);
    const count = counts.get(code);
    const borneOut = own.find(({ quantity }) => quantity !== null && quantity === count);
    if (borneOut) return borneOut;
    const surest = own.reduce((best, next) => (next.codeSure > best.codeSure ? next : best));
    // One entry of several may say a part only.
    return own.length > 1 ? (addedUp(own, surest, count) ?? { ...surest, quantitySure: 0 }) : surest;
  });
}

/** Some legends part a colour's beads among several entries; their sum is then nearer to the grid's count than each. */
function addedUp(own: readonly Draft[], surest: Draft, count = 0): Draft | null {
  const quantities = own.flatMap(({ quantity }) => quantity ?? []);
  const quantity = quantities.reduce((sum, one) => sum + one, 0);
  const isNearest = quantities.every((one) => Math.abs(quantity - count) < Math.abs(one - count));
  if (quantities.length < own.length || !isNearest) return null;
  return { ...surest, quantity, quantitySure: Math.min(...own.map(({ quantitySure }) => quantitySure)) };
}
