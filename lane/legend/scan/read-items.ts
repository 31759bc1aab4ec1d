import { blankProbability, codeOf, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { openExtraModel } from '../../core/model-sessions.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { boxSize } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { type ColourBlock, darkCodeCell, legendCodeCell } from '../code-cell.ts';
import { readWideBlock, type WideBlock } from '../wide-block.ts';
import { type LegendItem, readNumbers, settleQuantity } from './items.ts';
import { quantityCells } from './quantity-glyphs.ts';
import type { Candidate, ScanView } from './state.ts';

export interface Readers {
  /** Reads the codes; `isNew` when it is the one for the newer layout. */
  codes: ModelSession;
  isNew: boolean;
  /** Reads the quantities' digits; null where the codes' reader has to. */
  quantities: ModelSession | null;
  /** Reads the grid's cells, and a quantity's digits a second time. */
  grid: ModelSession | null;
}

type ReadBlock = Candidate & ColourBlock;

/** Reads every candidate's code and quantity. */
export async function readItems(
  ctx: EngineContext,
  { image, grid }: ScanView,
  candidates: readonly Candidate[],
  readers: Readers,
): Promise<LegendItem[]> {
  const blocks = candidates.map((candidate) => ({ ...candidate, cc: candidate.colour ?? candidate.mean }));
  const wide = blocks.map((block) =>
    !block.slot && (readers.isNew || isWideBar(ctx, block)) ? readWideBlock(ctx, image, block) : null,
  );
  const cells = blocks.map(
    (block, i) => (readers.isNew && wide[i]?.cell) || codeCell(ctx, image, block, wide[i]),
  );
  const digits = blocks.map((block, i) => quantityCells(ctx, image, block, wide[i]));

  const codes = await readCodes(readers.codes, cells);
  if (!readers.isNew) await rereadWideBars(ctx, readers.codes, blocks, wide, codes).catch(() => {});
  const first = await readNumbers(readers.quantities ?? readers.codes, digits);
  const second =
    readers.isNew || !readers.grid ? first.map(() => null) : await readNumbers(readers.grid, digits);
  return blocks.map((block, i) => {
    const { code } = codes[i];
    const cells = grid.counts.get(code);
    let quantity = first[i];
    const other = second[i];
    if (quantity !== null && other !== null && cells !== undefined && !ctx.setting('ARB_OFF')) {
      quantity = settleQuantity(ctx, quantity, other, cells);
    }
    return { block: candidates[i], code, quantity, secondQuantity: other, colour: block.cc };
  });
}

/** A long bar may carry code and quantity side by side even where the other blocks don't. */
function isWideBar({ setting }: EngineContext, block: Candidate): boolean {
  const { w, h } = boxSize(block);
  return setting('LEG_NF_BIG') && w >= 2.2 * h && h >= 20 && w * h >= 3000;
}

function codeCell(
  ctx: EngineContext,
  image: PixelImage,
  block: ReadBlock,
  wide: WideBlock | null,
): CellPatch {
  const { codeEnd } = block;
  const half = codeEnd === undefined || wide ? null : { ...block, x1: Math.min(codeEnd, block.x1) };
  return (half && darkCodeCell(image, half)) ?? legendCodeCell(ctx, image, block);
}

interface CodeReading {
  /** Normal form: "H2". */
  code: string;
  /** How surely there is no code at all; null from a model that doesn't judge that. */
  blank: number | null;
}

async function readCodes(model: ModelSession, cells: readonly CellPatch[]): Promise<CodeReading[]> {
  if (!cells.length) return [];
  const scores = await scoreCells(model, cells, CELL);
  return cells.map((_, i) => ({
    code: normCode(codeOf(scores, i)) as string,
    blank: blankProbability(scores, i),
  }));
}

/** How far a block's colour may lie from its code's bead. */
const SAME_COLOUR = 30;

/** Reads the codes of wide bars at their left end where the first reading can't be right, and takes what the colour bears out. */
async function rereadWideBars(
  ctx: EngineContext,
  reader: ModelSession,
  blocks: readonly ReadBlock[],
  wide: readonly (WideBlock | null)[],
  codes: CodeReading[],
): Promise<void> {
  const isColourOf = (code: string, colour: Rgb) => {
    const bead = MARD.get(code);
    return bead && colourDistance(bead, colour) <= SAME_COLOUR;
  };
  const doubtful = wide.flatMap((bar, i) => {
    const { code, blank } = codes[i];
    const isWrong = (blank ?? 0) >= 0.5 || (MARD.has(code) && !isColourOf(code, blocks[i].cc));
    return bar && isWrong ? [{ i, cell: bar.cell }] : [];
  });
  if (!doubtful.length) return;
  const file = ctx.setting('LEG_BIG_MODEL');
  const model = file ? await openExtraModel(ctx, `wide bars: ${file}`, file) : reader;
  const found = await readCodes(
    model,
    doubtful.map(({ cell }) => cell),
  );
  for (const [at, { i }] of doubtful.entries()) {
    if (isColourOf(found[at].code, blocks[i].cc)) codes[i] = found[at];
  }
}
