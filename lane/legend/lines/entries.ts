import { normCode } from '../../colour/codes.ts';
import { MARD } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import { overlaps, type PixelBox } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { Block } from './blocks.ts';
import { settleCodes, settleQuantity } from './borne-out.ts';
import { type Draft, height, type LegendEntry, letterHeight, middle, sharesRow } from './entry.ts';
import { assignQuantities } from './quantity-places.ts';
import { type Wording, wordsOf } from './wording.ts';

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
    } else if (quantity !== null) {
      // A white box with nothing but a quantity is as good as paper.
      const isBoxed = line.on && isNearWhite(line.on.colour) && !named.has(line.on);
      quantities.push(isBoxed ? { ...line, on: null } : line);
    }
  }
  settleCodes(drafts, counts);
  const entries = withoutCells(inLine(drafts, counts));
  assignQuantities(entries, quantities, counts);
  for (const entry of entries) settleQuantity(entry, counts.get(entry.code));
  return oncePerCode(entries, counts).map(({ block, ...entry }) => entry);
}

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
  const size = upperMedian(withBlock.map(({ line }) => letterHeight(line)));
  const tolerance = Math.max(2, 0.3 * size);
  return drafts.filter(({ block, line, code, codeSure }) => {
    const isAlike = Math.abs(letterHeight(line) - size) <= tolerance;
    if (block) return counts.has(code) || (MARD.has(code) && isAlike && codeSure >= 0.6);
    const hasNeighbour = withBlock.some(
      (other) =>
        Math.abs(middle(line.y0, line.y1) - middle(other.line.y0, other.line.y1)) < 0.35 * size ||
        Math.abs(middle(line.x0, line.x1) - middle(other.line.x0, other.line.x1)) < size,
    );
    return counts.has(code) && (withBlock.length === 0 || (isAlike && hasNeighbour));
  });
}

/**
 * Where a code's quantity stands beside it, the same code by itself is no entry: it is printed in a cell of the chart that
 * lies beyond the found grid.
 */
function withoutCells(drafts: readonly Draft[]): Draft[] {
  const complete = new Set(drafts.filter(({ quantity }) => quantity !== null).map(({ code }) => code));
  return drafts.filter(({ code, line }) => !complete.has(code) || normCode(line.text) !== code);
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
    const apart = eachPlaceOnce(own);
    // One entry of several may say a part only.
    return apart.length > 1 ? (addedUp(apart, surest, count) ?? { ...surest, quantitySure: 0 }) : apart[0];
  });
}

/** Large and small pictures of a page may both have shown an entry: the surer reading of each that has a quantity. */
function eachPlaceOnce(own: readonly Draft[]): Draft[] {
  const apart: Draft[] = [];
  const lacksQuantity = ({ quantity }: Draft) => Number(quantity === null);
  const surestFirst = own.toSorted(
    (one, other) => lacksQuantity(one) - lacksQuantity(other) || other.quantitySure - one.quantitySure,
  );
  for (const entry of surestFirst) {
    if (!apart.some(({ line }) => overlaps(line, entry.line))) apart.push(entry);
  }
  return apart;
}

/** Some legends part a colour's beads among several entries; their sum is then nearer to the grid's count than each. */
function addedUp(own: readonly Draft[], surest: Draft, count = 0): Draft | null {
  const quantities = own.flatMap(({ quantity }) => quantity ?? []);
  const quantity = quantities.reduce((sum, one) => sum + one, 0);
  const isNearest = quantities.every((one) => Math.abs(quantity - count) < Math.abs(one - count));
  if (quantities.length < own.length || !isNearest) return null;
  return { ...surest, quantity, quantitySure: Math.min(...own.map(({ quantitySure }) => quantitySure)) };
}
