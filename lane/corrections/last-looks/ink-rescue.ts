/*
 * Reads empty cells a second time where pixels darker than the paper hint at a pale code. The
 * paper's own grey sets the ink threshold, the count of dark pixels picks the cells, and their
 * enlarged crops go to the model batch by batch until a limit or the deadline ends the loop.
 * Accepted codes go straight into the grid's array, and the key is recounted once after the loop.
 */
import type { CellCodes } from '../../cells/cell-codes.ts';
import { readMargin } from '../../cells/logits.ts';
import { codeOf, scoreCells } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { countInk, inkComponents } from '../../glyph/ink.ts';
import { boxSize } from '../../image/pixel-box.ts';
import type { CellPatch } from '../../image/types.ts';
import type { LegendState } from '../../legend/legend.ts';
import { upperMedian } from '../../math/numeric.ts';
import { recountUnprinted } from './anchors.ts';

const SAMPLED = 300;
const POINTS = [10, 13, 16, 19];
const WHITE_PAPER = 240;
const INK = { darker: 25, brightest: 210 };
const WINDOW = { from: 6, size: 20 };
/** A line or smear through the whole window is no code. */
const LINE = { width: 19, height: 3 };
const BATCH = 64;

interface Grid {
  codes: CellCodes;
  cells: readonly CellPatch[];
  cols: number;
  rows: number;
  cropLarge(cell: number): CellPatch;
}

/** Pale codes on white beads look like empty paper; cells that show ink all the same are read again, enlarged. */
export async function rescueByInk(
  ctx: EngineContext,
  grid: Grid,
  model: ModelSession,
  legend: LegendState,
): Promise<void> {
  const { setting, host } = ctx;
  if (!setting('INK_RESCUE') || !legend.declared) return;
  const { codes } = grid;
  const inked = inkedCells(ctx, grid);
  // The share is of all cells, not just the empty ones. Above it no cell is read again and the
  // grid stays as it was.
  if (inked.length > setting('INK_FUSE') * codes.length) return;
  const known = new Set(Object.keys(legend.declared).map(codeKey));
  const deadline = host.now() + setting('INK_MS');
  let filled = 0;
  try {
    // Limit and deadline are tested before a batch, never inside one: a limit of 100 would still
    // read 128 cells, and a slow batch may end after the deadline.
    for (let start = 0; start < Math.min(inked.length, setting('INK_MAX')); start += BATCH) {
      if (host.now() >= deadline) break;
      const batch = inked.slice(start, start + BATCH);
      const scores = await scoreCells(model, batch.map(grid.cropLarge), 64);
      for (const [j, i] of batch.entries()) {
        const code = codeOf(scores, j);
        // Codes outside the key are refused however clear they look, so this step can't bring a
        // new code into the chart.
        if (readMargin(scores, j) < setting('INK_G') || !known.has(normCode(code) ?? '')) continue;
        codes[i] = code;
        filled++;
      }
    }
  } finally {
    // Runs also when a later batch fails, since the codes of earlier batches are already in the
    // grid and the key must agree with them.
    if (filled) recountUnprinted(legend, codes);
  }
}

/** The empty cells with something like a code in them, but for those at the grid's edge, where rulers are printed. */
function inkedCells({ setting }: EngineContext, { codes, cells, cols, rows }: Grid): number[] {
  // Paper of grey 220 puts the threshold at 195; paper of 240 would give 215, which the cap lowers
  // to 210.
  const darkest = Math.min(paperGrey(codes, cells) - INK.darker, INK.brightest);
  return [...codes.keys()].filter((i) => {
    const [column, row] = [i % cols, Math.floor(i / cols)];
    const isInner = column > 0 && column < cols - 1 && row > 0 && row < rows - 1;
    return codes[i] === null && isInner && cells[i] && glyphInk(cells[i], darkest) >= setting('INK_MIN');
  });
}

const greyAt = (cell: CellPatch, x: number, y: number): number => {
  const at = 3 * (y * CELL + x);
  return (cell[at] + cell[at + 1] + cell[at + 2]) / 3;
};

function paperGrey(codes: CellCodes, cells: readonly CellPatch[]): number {
  const step = Math.max(1, Math.floor(codes.length / SAMPLED));
  const greys: number[] = [];
  for (let i = 0; i < codes.length && greys.length < SAMPLED; i += step) {
    if (codes[i] !== null || !cells[i]) continue;
    // The median of 16 points keeps a few that fall on ink from darkening the cell's grey.
    greys.push(upperMedian(POINTS.flatMap((y) => POINTS.map((x) => greyAt(cells[i], x, y)))));
  }
  return greys.length ? upperMedian(greys) : WHITE_PAPER;
}

/** Pixels of ink in the cell's middle; 0 when they are a line. */
export function glyphInk(cell: CellPatch, darkest: number): number {
  const { from, size } = WINDOW;
  const ink = Uint8Array.from({ length: size * size }, (_, at) =>
    Number(greyAt(cell, from + (at % size), from + Math.floor(at / size)) < darkest),
  );
  // One such component makes the whole cell count as 0, whatever other ink it holds.
  const isLine = inkComponents(ink, size, size)
    .map(boxSize)
    .some(({ w, h }) => w >= LINE.width && h <= LINE.height);
  return isLine ? 0 : countInk(ink);
}
