import type { Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { downscaleRGBArea } from '../../image/resample.ts';
import type { PixelImage } from '../../image/types.ts';
import { isDarkPage, swapLightness, withLightnessSwapped } from '../paper/light-page.ts';
import { grainOf, lightAround } from '../paper/paper.ts';
import { onWhitePaper } from '../paper/white-paper.ts';
import { type Block, findBlocks } from './blocks.ts';
import { codeOfColour, hasColourOf } from './code-by-colour.ts';
import { composeEntries } from './entries.ts';
import { type LegendEntry, withoutStrays } from './entry.ts';
import { readAsCount, readAsExpected } from './expected-print.ts';
import { readLines, withMargin } from './line-model.ts';
import { missedCodes, missedQuantities } from './missed-print.ts';
import { linesOnBlock, linesOnPaper, type PrintedLine } from './print.ts';
import { nameUnreadBlocks } from './unread-blocks.ts';
import { type Wording, wordsOf } from './wording.ts';

/** On grainy photographs more may look like print than is; the grain is the smallest. */
const MOST_LINES = 400;
const LARGE = 1_500_000;
const GRAINY = 5;
/** Print that a legend's layout or its grid speaks for needn't be read surely. */
const LIKELY = 0.25;
/** A code that the grid has, on a block of its bead's colour, needs even less. */
const POSSIBLE = 0.1;

/** All print on a chart's page that may be its key's, as read by itself. */
export interface KeyPrint {
  page: PixelImage;
  /** Blocks are in the colours that they would have on white paper; this makes those of the grid's light of them. */
  light: Rgb;
  grid: PixelBox;
  blocks: readonly Block[];
  wordings: readonly Wording[];
}

/** Reads the print around a chart; `rows` is where a person framed the key. */
export async function readPrint(
  model: ModelSession,
  picture: PixelImage,
  loc: GridGeometry,
  rows: { y0: number; y1: number } | null = null,
): Promise<KeyPrint> {
  const grid = gridBox(picture, loc);
  const isDark = isDarkPage(picture, grid);
  const isWanted = ({ y0, y1 }: PixelBox) => !rows || (y1 >= rows.y0 && y0 < rows.y1);
  const lit = isDark ? withLightnessSwapped(picture) : picture;
  const page = onWhitePaper(lit, grid);
  const print = isDark ? inOwnColours(findPrint(page, grid)) : findPrint(page, grid);
  const blocks = print.blocks.filter(isWanted);
  const lines = print.lines.filter((line) => isWanted(line) && !isRulerNumber(line, loc, blocks));
  lines.sort((a, b) => boxSize(b).h - boxSize(a).h);
  return {
    page,
    light: lightAround(lit, grid),
    grid,
    blocks,
    wordings: await readAll(model, page, lines.slice(0, MOST_LINES)),
  };
}

/**
 * Makes out a chart's key as a person does: line by line, wherever on the page it stands and however it is laid out.
 * `counts` says how often the grid shows each code.
 */
export async function readKey(
  model: ModelSession,
  { page, grid, blocks, wordings: asRead }: KeyPrint,
  counts: ReadonlyMap<string, number>,
): Promise<LegendEntry[]> {
  const wordings = readAsExpected(asRead, counts);
  const entries = composeEntries(wordings, blocks, counts);
  const codes = await readCodes(model, page, { grid, blocks, wordings, entries, counts });
  wordings.push(...codes);
  const more = codes.length ? composeEntries(wordings, blocks, counts) : entries;
  const quantities = await readQuantities(model, page, more, counts);
  const read = quantities.length ? composeEntries([...wordings, ...quantities], blocks, counts) : more;
  const key = withoutStrays([...read, ...nameUnreadBlocks(read, blocks, wordings, counts)], counts);
  // Beads as white as the paper show no blocks; any other page may name a bead, but hardly with its count.
  const isCounted = ({ code, quantity }: LegendEntry) => quantity === counts.get(code);
  return blocks.length || key.every(isCounted) ? key : [];
}

/** What a first look at a page told. */
interface Known {
  grid: PixelBox;
  blocks: readonly Block[];
  wordings: readonly Wording[];
  entries: readonly LegendEntry[];
  counts: ReadonlyMap<string, number>;
}

/**
 * Looks for codes in the gaps of a legend's rows and columns. A glance at an empty place may read anything, so only the
 * grid's codes count that no line has named.
 */
async function readCodes(model: ModelSession, page: PixelImage, known: Known): Promise<Wording[]> {
  const { grid, blocks, wordings, entries, counts } = known;
  const quantities = wordings.filter(({ text, sure }) => {
    const { code, quantity } = wordsOf(text);
    return sure >= 0.5 && code === null && quantity !== null;
  });
  const places = missedCodes(page, entries, quantities, grid, blocks);
  const named = new Set(entries.map(({ code }) => code));
  const open = [...counts.keys()].filter((code) => !named.has(code));
  const looks = places.length && open.length ? await readAll(model, page, places) : [];
  const found = readAsExpected([...wordings, ...looks], counts).slice(wordings.length);
  return found.flatMap((line) => {
    const { code: read } = wordsOf(line.text);
    if (!read) return [];
    const code = open.includes(read) ? read : line.on && codeOfColour(read, line.on.colour, open);
    if (!code) return [];
    const count = counts.get(code);
    const counted = readAsCount(line, code, count);
    const isBorneOut =
      wordsOf(counted.text).quantity === count ||
      (line.sure >= POSSIBLE && line.on && hasColourOf(code, line.on.colour));
    return line.sure >= LIKELY || isBorneOut ? [counted] : [];
  });
}

/** Looks for the quantities of codes that have none, or not all of it, where the others have theirs. */
async function readQuantities(
  model: ModelSession,
  page: PixelImage,
  entries: readonly LegendEntry[],
  counts: ReadonlyMap<string, number>,
): Promise<Wording[]> {
  const open = entries.filter(
    ({ code, quantity, quantitySure }) =>
      quantity === null || (!quantitySure && quantity !== counts.get(code)),
  );
  const places = missedQuantities(entries, open);
  const found = places.length ? await readAll(model, page, places) : [];
  return found.flatMap((line, i) => {
    const { code, line: of } = open[i];
    const count = counts.get(code);
    const counted = readAsCount(line, code, count);
    const { quantity } = wordsOf(counted.text);
    return quantity !== null && (line.sure >= LIKELY || quantity === count) ? [{ ...counted, of }] : [];
  });
}

async function readAll(
  model: ModelSession,
  page: PixelImage,
  lines: readonly PrintedLine[],
): Promise<Wording[]> {
  const found = await readLines(model, page, lines.map(withMargin));
  return lines.map((line, i) => ({ ...line, ...found[i] }));
}

interface Print {
  blocks: readonly Block[];
  lines: PrintedLine[];
}

/** What was found on a page whose lightness had been swapped, with the colours that its blocks really have. */
function inOwnColours({ blocks, lines }: Print): Print {
  const own = new Map(blocks.map((block) => [block, { ...block, colour: swapLightness(block.colour) }]));
  return {
    blocks: [...own.values()],
    lines: lines.map((line) => ({ ...line, on: (line.on && own.get(line.on)) ?? null })),
  };
}

/**
 * Grain and the stripes of photographed screens hide blocks and join letters, unless a picture is made smaller; small
 * print is then lost. What either shows counts.
 */
function findPrint(page: PixelImage, grid: PixelBox): Print {
  if (grainOf(page, grid) < GRAINY || page.w * page.h < LARGE) {
    const blocks = findBlocks(page, grid);
    return { blocks, lines: linesAround(page, grid, blocks) };
  }
  const small = downscaleRGBArea(page, Math.max(page.w, page.h) / 2);
  const [across, down] = [page.w / small.w, page.h / small.h];
  const smallGrid = resized(grid, 1 / across, 1 / down);
  const found = findBlocks(small, smallGrid);
  const whole = new Map(found.map((block) => [block, { ...block, ...resized(block, across, down) }]));
  const blocks = [...whole.values()];
  const large = linesAround(small, smallGrid, found).map((line) => ({
    ...resized(line, across, down),
    on: (line.on && whole.get(line.on)) ?? null,
  }));
  return { blocks, lines: [...linesAround(page, grid, blocks), ...large] };
}

const linesAround = (page: PixelImage, grid: PixelBox, blocks: readonly Block[]): PrintedLine[] => [
  ...blocks.flatMap((block) => linesOnBlock(page, block)),
  ...linesOnPaper(page, grid, blocks),
];

const resized = ({ x0, x1, y0, y1 }: PixelBox, across: number, down: number): PixelBox => ({
  x0: Math.round(x0 * across),
  x1: Math.round((x1 + 1) * across) - 1,
  y0: Math.round(y0 * down),
  y1: Math.round((y1 + 1) * down) - 1,
});

/** The lattice's pixels, outer lines included. */
export function gridBox(
  { w, h }: PixelImage,
  { originX, originY, pitchX, pitchY, cols, rows }: GridGeometry,
): PixelBox {
  return {
    x0: Math.max(0, Math.round(originX - 2)),
    y0: Math.max(0, Math.round(originY - 2)),
    x1: Math.min(w - 1, Math.round(originX + cols * pitchX + 2)),
    y1: Math.min(h - 1, Math.round(originY + rows * pitchY + 2)),
  };
}

/** Print close to the grid numbers its rows and columns, unless a block stands beside or above it. */
function isRulerNumber(line: PrintedLine, loc: GridGeometry, blocks: readonly Block[]): boolean {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const x = (line.x0 + line.x1) / 2;
  const y = (line.y0 + line.y1) / 2;
  const isNear =
    x > originX - 1.5 * pitchX &&
    x < originX + (cols + 1.5) * pitchX &&
    y > originY - 1.5 * pitchY &&
    y < originY + (rows + 1.5) * pitchY;
  const isOwn = ({ x0, x1, y0, y1 }: Block) =>
    (y0 <= y && y1 >= y) || (x0 <= x && x1 >= x && y1 < line.y0 && line.y0 - y1 < pitchY);
  return isNear && !blocks.some(isOwn);
}
