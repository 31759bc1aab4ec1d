import type { CellCodes } from '../../cells/cell-codes.ts';
import { blankProbability, codeOf, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { normCode } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { belowGrid } from '../below-grid.ts';
import { shiftedBoxes } from '../block-crops.ts';
import { legendCodeCell } from '../code-cell.ts';
import { blockColour } from './block-colour.ts';
import { readBracketed } from './brackets.ts';
import { findCandidates, TOO_MANY } from './candidates.ts';
import { followTally, nameByColour, resolveContradictions, tallyCells } from './colour-loops.ts';
import { confirmCodes } from './confirm.ts';
import { matchCounts, matchSmallCounts, resolveDuplicates } from './count-loops.ts';
import { colourTextSlots, gatherEvidence, measureTrust } from './evidence.ts';
import { gridColours } from './grid-colours.ts';
import type { LegendItem } from './items.ts';
import { siftJunk } from './junk.ts';
import { collectKeys, type Unquantified } from './keys.ts';
import { flipByPalette, promoteVotes } from './palette-flip.ts';
import { replaceImplausible, rereadMoved } from './quantities.ts';
import { type Readers, readItems } from './read-items.ts';
import { repairCandidates } from './repair.ts';
import type { Candidate, LegendScanOptions, ScanView } from './state.ts';
import { voteOnCodes } from './vote.ts';

/** A chart's key as its blocks were read. Boxes are in pixels of the scanned picture. */
export interface BlockLegend {
  /** How much larger that was than the run's own picture, if at all. */
  scale?: number;
  legend: Record<string, number> | null;
  /** How many blocks there were, and a word for each; or why nothing was looked at. */
  dbg: { nc: number; items: string } | string;
  itemsArr?: ScannedItem[];
  /** Quantities in brackets, by code. */
  qtyP?: Record<string, { q: number; minP: number; rs: 0 | 1 }>;
  /** The colours of blocks with a code and a quantity. */
  blockOf?: Record<string, Rgb>;
  supInfo?: { nSup: number; nTot: number; rate: number } | null;
  /** Keys that most likely are none. */
  junkKeys?: string[];
  rejNQ?: Unquantified[];
  /** The legend has the newer layout. */
  nfRoute?: boolean;
  /** The share of blocks that have their code's colour; missing when no block was read. */
  trust?: number;
}

export interface ScannedItem {
  ocr: string;
  remap: string | null;
  qarb: boolean;
  box: PixelBox;
  hi64: LegendItem['vote'] | null;
  cc: Rgb;
  num: number | null;
}

interface ScanModels {
  /** Reads the codes on a legend's blocks. */
  codes: ModelSession;
  /** Reads those in the grid. */
  grid: ModelSession | null;
}

/** What was read in the chart's cells; of its lattice's rows those count that `rows` tells, if any. */
interface ScannedGrid {
  loc: GridGeometry;
  codes: CellCodes;
  rows?: number | null;
}

/**
 * Reads a legend made of colour blocks, each with a code and a quantity on or under it, and checks every reading
 * against the block's colour and the grid. Null when there is no block.
 */
export async function scanLegend(
  ctx: EngineContext,
  models: ScanModels,
  image: PixelImage,
  grid: ScannedGrid,
  options: LegendScanOptions = {},
): Promise<BlockLegend | null> {
  const view = viewOf(ctx, image, grid, options);
  if (view.bottom - view.top <= 4 || view.top >= image.h) return { legend: null, dbg: 'noscan' };
  const found = findCandidates(ctx, view);
  if (found === TOO_MANY) return { legend: null, dbg: TOO_MANY, junkKeys: [] };
  const blocks = repairCandidates(view, found);
  if (!blocks.length) return null;
  const readers = chooseReaders(ctx, models, options, blocks);
  const { isNew } = readers;
  for (const block of blocks) if (!block.slot) block.colour = blockColour(image, block);
  const candidates = siftJunk(ctx, image, blocks);

  const items = await readItems(ctx, view, candidates, readers);
  await lookCloser(ctx, view, items, readers.quantities, options);
  const trust = measureTrust(items);
  correct(ctx, view, items, trust, isNew);
  if (options.sessHi && confirms(ctx, options)) {
    await confirmCodes(ctx, options.sessHi, image, items).catch(() => {});
  }
  return assemble(ctx, view, items, { codes: models.codes, isNew, trust, options });
}

/** The rows to scan: those given, or all below the grid and its last few. */
function viewOf(
  ctx: EngineContext,
  image: PixelImage,
  { loc, codes, ...grid }: ScannedGrid,
  { region }: LegendScanOptions,
): ScanView {
  const { h } = image;
  const rows = Math.min(loc.rows, grid.rows || loc.rows);
  const gridEnd = Math.ceil(loc.originY + rows * loc.pitchY);
  const below = belowGrid(ctx, image, gridEnd, Math.max(Math.round(3 * loc.pitchY), 100));
  const colours = gridColours(image, loc, codes, rows);
  const view = { image, loc, codes, rows, grid: colours, ...below, bottom: h, framed: false };
  if (!region) return view;
  const top = Math.max(0, Math.min(h - 5, Math.round(region.y0)));
  return { ...view, top, bottom: Math.max(top + 5, Math.min(h, Math.round(region.y1))), framed: true };
}

/** Wide, flat blocks carry code and quantity side by side, in a newer font that has a reader of its own. */
function chooseReaders(
  { setting }: EngineContext,
  { codes: usual, grid }: ScanModels,
  { sessNew, sessQty }: LegendScanOptions,
  blocks: readonly Candidate[],
): Readers {
  const solid = blocks
    .filter((block) => !block.slot)
    .map(boxSize)
    .filter(({ w, h }) => w >= 20 && h >= 20);
  const isWide = solid.length >= 3 && upperMedian(solid.map(({ w, h }) => w / h)) >= 2;
  const codes = (isWide && sessNew) || usual;
  const isNew = codes !== usual;
  const quantities = (setting('APPSTYLE_QTY_MODEL') !== null || !isNew) && sessQty ? sessQty : null;
  return { codes, isNew, quantities, grid };
}

/** Second looks that a legend can do without: what one of them did before it failed stands. */
async function lookCloser(
  ctx: EngineContext,
  { image, grid }: ScanView,
  items: readonly LegendItem[],
  quantities: ModelSession | null,
  { sessQtyP, sessHi }: LegendScanOptions,
): Promise<void> {
  const { setting } = ctx;
  if (setting('LEG_QTY_P') && quantities) {
    await readBracketed(ctx, sessQtyP ?? quantities, image, items).catch(() => {});
  }
  if (setting('LEG_SCAN64') && sessHi) {
    await voteOnCodes(ctx, sessHi, image, items, grid.counts).catch(() => {});
  }
  if (setting('LEG_PAL_FLIP')) flipByPalette(ctx, items, grid.counts);
  if (setting('LEG_MONO')) promoteVotes(ctx, items);
}

const confirms = ({ setting }: EngineContext, { wm }: LegendScanOptions): boolean =>
  setting('LEG_HIREAD_ALL') || (setting('LEG_HIREAD') && Boolean(wm));

/** Weighs codes and quantities against the grid and the blocks' colours. */
function correct(
  ctx: EngineContext,
  { image, loc, codes, rows, grid }: ScanView,
  items: readonly LegendItem[],
  trust: number,
  isNew: boolean,
): void {
  const { setting } = ctx;
  if (setting('SCAN_SLOT_CC') && trust >= 0.5) colourTextSlots(image, items);
  for (const item of items) if (item.block.junk) item.isJunk = true;
  const evidence = gatherEvidence(ctx, image, items, grid);
  resolveDuplicates(evidence);
  matchCounts(evidence);
  matchSmallCounts(evidence);
  resolveContradictions(evidence);
  const tally = setting('ANCHOR_OFF') ? null : tallyCells(evidence, image, loc, codes, rows);
  if (tally) followTally(evidence, tally);
  if (!setting('LCB_OFF')) nameByColour(evidence);
  if (!setting('ARB_OFF')) rereadMoved(evidence);
  if (!setting('QARB_OFF') && !isNew) replaceImplausible(evidence, tally);
}

interface Outcome {
  codes: ModelSession;
  isNew: boolean;
  trust: number;
  options: LegendScanOptions;
}

async function assemble(
  ctx: EngineContext,
  { image }: ScanView,
  items: readonly LegendItem[],
  { codes, isNew, trust, options }: Outcome,
): Promise<BlockLegend> {
  const { legend, junk, unquantified, support } = collectKeys(ctx, image, items, options);
  const withQuantity = items.filter(({ quantity }) => quantity !== null).map(({ block }) => block);
  const scale = ctx.setting('QTY_QSRFIX') ? options.srScale || 1 : 1;
  ctx.run.qtyRegion = withQuantity.length
    ? {
        y0: Math.min(...withQuantity.map(({ y0 }) => y0)) / scale,
        y1: Math.max(...withQuantity.map(({ y1 }) => y1)) / scale,
        n: withQuantity.length,
      }
    : null;
  const rejNQ = await recheck(ctx, codes, image, unquantified).catch(() => []);
  const qtyP = bracketedByCode(items);
  return {
    legend: Object.keys(legend).length ? legend : null,
    dbg: { nc: items.length, items: items.map(wordFor).join(' ') },
    itemsArr: items.map(scannedItem),
    ...(Object.keys(qtyP).length && { qtyP }),
    blockOf: Object.fromEntries(
      items.flatMap(({ code, quantity, colour }) =>
        quantity === null || isNearWhite(colour) ? [] : [[code, colour]],
      ),
    ),
    supInfo: support,
    ...(ctx.setting('LEG_JUNK_FILTER') === 1 && { junkKeys: junk }),
    ...(rejNQ.length && { rejNQ }),
    nfRoute: isNew,
    trust,
  };
}

const wordFor = ({ movedFrom, code, quantity }: LegendItem): string =>
  `${movedFrom ? `${movedFrom}>` : ''}${code}:${quantity ?? 'x'}`;

function scannedItem(item: LegendItem): ScannedItem {
  const { x0, y0, x1, y1 } = item.block;
  return {
    ocr: item.code,
    remap: item.movedFrom ?? null,
    qarb: item.isCounted ?? false,
    box: { x0, y0, x1, y1 },
    hi64: item.vote ? { ...item.vote } : null,
    cc: item.colour,
    num: item.quantity,
  };
}

/** Codes with two different quantities in brackets are left out. */
function bracketedByCode(items: readonly LegendItem[]): NonNullable<BlockLegend['qtyP']> {
  const found = new Map<string, { q: number; minP: number; rs: 0 | 1 } | null>();
  for (const { code, bracketed } of items) {
    if (!bracketed) continue;
    const { quantity, sure, rescued } = bracketed;
    const known = found.get(code);
    if (known === undefined || (known && known.q === quantity && sure > known.minP)) {
      found.set(code, { q: quantity, minP: sure, rs: rescued ? 1 : 0 });
    } else if (known && known.q !== quantity) found.set(code, null);
    else if (known && !rescued) known.rs = 0;
  }
  return Object.fromEntries([...found].flatMap(([code, reading]) => (reading ? [[code, reading]] : [])));
}

/** Keeps only blocks whose code is found again when they are cut a little differently. */
async function recheck(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  blocks: readonly Unquantified[],
): Promise<Unquantified[]> {
  if (!blocks.length) return [];
  const cells = blocks.flatMap(({ bx: [x0, y0, x1, y1], cc }) =>
    shiftedBoxes(image, { x0, y0, x1, y1 }).map((box) => legendCodeCell(ctx, image, { ...box, cc })),
  );
  const scores = await scoreCells(model, cells, CELL);
  const shifts = cells.length / blocks.length;
  for (const [i, block] of blocks.entries()) {
    for (let cell = i * shifts; cell < (i + 1) * shifts; cell++) {
      const isBlank = (blankProbability(scores, cell) ?? 0) >= 0.5;
      if (!isBlank && normCode(codeOf(scores, cell)) === block.code) block.agree++;
    }
  }
  return blocks.filter(({ agree, hiMono }) => hiMono || agree >= 3);
}
