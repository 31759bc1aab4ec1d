/*
 * Reads the legend printed around a grid into a map from codes to quantities. Each area is split
 * into blobs: those that pass as swatches are read for a code and then a number beside them, while
 * rejected ones of a glyph's size are joined into words and tried as codes of white beads. All
 * steps write into one shared key, where the first reading of a code stays, so the order of areas
 * and steps decides between duplicates.
 */
import { colourDistance, type Rgb } from '../../../lane/colour/lab.ts';
import { readCharacters } from './characters.ts';
import { isLegible, nameOf } from './naming.ts';
import { chartBead } from './palette.ts';
import { type Frame, findPrint, type Pixels } from './print.ts';
import { type Area, blobsIn, inkTest, type Swatch, swatchOf } from './swatches.ts';

/** What a chart's colour key declares: swatches around the grid, each with its code in it and its quantity beside it. */
export interface ColourKey {
  /**
   * Holds every code that colours has, and also those of white beads.
   */
  quantities: Map<string, number>;
  /** The swatches' own colours. Those of white beads look like paper and have none. */
  colours: Map<string, Rgb>;
  log: string[];
}

/** A swatch without a legible code is named by a colour this near. */
const NAMED = 32;
const WHITE = 235;
/**
 * A printed character too unlike any digit becomes "?", which spoils its whole word in quantityIn.
 * Were it left out, as in codes of white beads, a number would lose a digit unnoticed.
 */
const QUANTITY = { mostCost: 0.52, leastFill: 0.05, mostFill: 0.9, onlyDigits: true };
const CODE_OF_WHITE = { mostCost: 0.4, leastFill: 0.05, mostFill: 0.9 };

export function readColourKey(picture: Pixels, grid: Area, cell: number): ColourKey {
  const key: ColourKey = { quantities: new Map(), colours: new Map(), log: [] };
  // With cells under 4 pixels the key stays empty, even its log.
  if (cell < 4) return key;
  for (const area of areasAround(picture, grid, cell)) readArea(picture, area, cell, key);
  key.log.unshift(`[BUCKETS] 读出数量=${key.quantities.size}`);
  return key;
}

/** Below the grid, and the margins beside it. */
function areasAround({ width, height }: Pixels, grid: Area, cell: number): Area[] {
  const below = Math.round(grid.bottom) + 2;
  // With cells of 20 pixels the strip is at most 240 deep, and it is dropped unless deeper than
  // 40. The margins run the picture's full height and so overlap it at the corners.
  const end = Math.min(height, below + Math.round(12 * cell));
  return [
    ...(end - below > 2 * cell ? [{ left: 0, top: below, right: width, bottom: end }] : []),
    ...(grid.left > 30 ? [{ left: 0, top: 0, right: Math.round(grid.left) - 2, bottom: height }] : []),
    ...(width - grid.right > 30
      ? [{ left: Math.round(grid.right) + 2, top: 0, right: width, bottom: height }]
      : []),
  ];
}

function readArea(picture: Pixels, area: Area, cell: number, key: ColourKey): void {
  const isInk = inkTest(picture, area, Math.max(4, Math.round(cell / 8)));
  const texts: Area[] = [];
  for (const blob of blobsIn(area, cell, isInk)) {
    const swatch = swatchOf(picture, blob, cell, isInk);
    if (typeof swatch === 'string') {
      const [width, height] = [blob.right - blob.left, blob.bottom - blob.top];
      key.log.push(`[BUCKET-X] (${blob.left},${blob.top} ${width}x${height}) reject:${swatch}`);
      // With cells of 20 pixels, a blob 8 to 30 high and up to 80 wide may be a glyph.
      if (height >= 0.4 * cell && height <= 1.5 * cell && width <= 4 * cell) texts.push(blob);
      continue;
    }
    const code = codeOf(picture, swatch);
    const quantity = code ? quantityBeside(picture, swatch) : null;
    // Tested against null because 0 is a valid quantity.
    if (!code || quantity === null) {
      key.log.push(
        `[BUCKET] ${code ?? ''} 色样 rgb=${swatch.colour} ${code ? '数量未读出' : '无匹配，跳过'}`,
      );
    } else if (!key.quantities.has(code)) {
      key.quantities.set(code, quantity);
      key.colours.set(code, swatch.colour);
      key.log.push(`[BUCKET] ${code}=${quantity}`);
    }
  }
  // Only after all blobs, since glyphs need their neighbours to form a word, and readWhite skips
  // codes that already have a quantity.
  for (const text of joined(texts, cell)) readWhite(picture, text, key);
}

/** By its colour and the code in it. */
function codeOf(picture: Pixels, swatch: Swatch): string | null {
  const { left, top, right, bottom, colour } = swatch;
  // The middle part only, which keeps the swatch's edges out of the print: a swatch of 40 × 30 is
  // searched in 32 × 18.
  const width = Math.max(8, Math.round(0.8 * (right - left)));
  const height = Math.max(6, Math.round(0.6 * (bottom - top)));
  const frame = {
    left: Math.max(0, Math.round((left + right - width) / 2)),
    top: Math.max(0, Math.round((top + bottom - height) / 2)),
    width,
    height,
  };
  const name = nameOf(colour, [findPrint(picture, frame) ?? []].flat());
  // A legible code holds however far its bead's colour is from the swatch; otherwise the colour
  // alone must be near enough.
  return isLegible(name) || colourDistance(name.bead.rgb, colour) <= NAMED ? name.bead.name : null;
}

/** Below the swatch, else right or left of it. */
function quantityBeside(picture: Pixels, { left, top, right, bottom }: Area): number | null {
  const [width, height] = [right - left, bottom - top];
  const aside = Math.max(64, 3 * width);
  // The side windows are 2.2 swatch heights tall around its middle, so a number set slightly
  // higher or lower is still caught.
  const [above, below] = [(top + bottom) / 2 - 1.1 * height, (top + bottom) / 2 + 1.1 * height];
  return (
    quantityIn(picture, {
      left: left - 0.4 * width,
      right: right + 0.4 * width,
      top: bottom + 2,
      bottom: bottom + 2 + 1.3 * height,
    }) ??
    quantityIn(picture, { left: right + 2, right: right + 2 + aside, top: above, bottom: below }) ??
    quantityIn(picture, { left: left - 2 - aside, right: left - 2, top: above, bottom: below })
  );
}

/**
 * Clips the area to the picture. One that lies wholly outside gets a width or height of zero or
 * less, which the readers' least sizes turn away.
 */
function frameOf({ width, height }: Pixels, area: Area): Frame {
  const left = Math.max(0, Math.round(area.left));
  const top = Math.max(0, Math.round(area.top));
  return {
    left,
    top,
    width: Math.min(width, Math.round(area.right)) - left,
    height: Math.min(height, Math.round(area.bottom)) - top,
  };
}

/** The longest number in the window, which may have caught a part of a neighbour's. */
function quantityIn(picture: Pixels, area: Area): number | null {
  const frame = frameOf(picture, area);
  if (Math.min(frame.width, frame.height) < 8) return null;
  const text = readCharacters(picture, frame, QUANTITY) ?? '';
  const numbers = text.split(' ').filter((word) => /^\d{1,4}$/.test(word));
  // Of "3 128" this keeps 128; among equally long numbers the first stays.
  const longest = numbers.reduce((best, word) => (word.length > best.length ? word : best), '');
  return longest ? Number(longest) : null;
}

/** Glyphs that stand side by side. */
function joined(texts: Area[], cell: number): Area[] {
  const left = [...texts];
  const groups: Area[] = [];
  while (left.length > 0) {
    const group = { ...(left.shift() as Area) };
    const isNear = (text: Area) => {
      const overlap = Math.min(group.bottom, text.bottom) - Math.max(group.top, text.top);
      const lower = Math.min(group.bottom - group.top, text.bottom - text.top);
      return overlap >= lower / 2 && Math.max(text.left - group.right, group.left - text.right) <= 0.6 * cell;
    };
    // Each joined glyph widens the group, so the search starts over: one that was too far away
    // before may now be near.
    for (let at = left.findIndex(isNear); at >= 0; at = left.findIndex(isNear)) {
      const [text] = left.splice(at, 1);
      group.left = Math.min(group.left, text.left);
      group.right = Math.max(group.right, text.right);
      group.top = Math.min(group.top, text.top);
      group.bottom = Math.max(group.bottom, text.bottom);
    }
    // A wider group is dropped whole, as a line of text rather than a code.
    if (group.right - group.left <= 4 * cell) groups.push(group);
  }
  return groups;
}

/** A white bead's swatch can't be told from the paper, but its code can be read. */
function readWhite(picture: Pixels, text: Area, key: ColourKey): void {
  const words = (readCharacters(picture, frameOf(picture, text), CODE_OF_WHITE) ?? '').split(' ');
  const bead = words
    .map(chartBead)
    .find((found) => found && found.luma > WHITE && !key.quantities.has(found.name));
  if (!bead) return;
  const [width, height] = [text.right - text.left, text.bottom - text.top];
  const quantity = quantityIn(picture, {
    left: text.left - width,
    right: text.right + width,
    top: text.bottom + 2,
    bottom: text.bottom + 2 + 3 * height,
  });
  // No colour is stored, so a code can have a quantity here without an entry in colours.
  if (quantity !== null) key.quantities.set(bead.name, quantity);
}
