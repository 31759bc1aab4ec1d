import type { CellCodes } from '../../cells/cell-codes.ts';
import type { CellLogits } from '../../cells/logits.ts';
import { LENGTH_CLASSES, LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import { codeKey, LETTERS, printedCode } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { OcrRead } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { LegendState } from '../../legend/legend.ts';
import { charactersOf, ppRecBatch, readAtScales, type TextSessions } from '../../text/read.ts';
import { cellAt, cellBox } from '../cells/print.ts';
import { cellCode } from '../codes.ts';

interface ReadGrid {
  loc: GridGeometry;
  codes: CellCodes;
  /** The codes as they were first read. */
  asRead: CellCodes;
  logits: CellLogits;
}

const MOST_AT_ONCE = 64;
/** How far the part of a cell that is read reaches from its middle, in cells. */
const REACH = 0.36;

/** Reads cells as text whose code doesn't fit the key; only codes of the key are taken over. Answers how many were. */
export async function rereadCells(
  ctx: EngineContext,
  sessions: TextSessions,
  image: PixelImage,
  grid: ReadGrid,
  legend: LegendState,
): Promise<number> {
  const { setting, host } = ctx;
  const { ppRec, ppDict } = sessions;
  if (!setting('CELL_PP_REREAD') || !ppRec || !ppDict || !legend.declared) return 0;
  const declared = new Set(Object.keys(legend.declared).map(codeKey));
  const suspects = suspectCells(grid, declared, legend.unverified, setting('CELL_PP_REREAD_GROUPS'));
  const deadline = host.now() + setting('CELL_PP_REREAD_MS');
  const most = Math.min(suspects.length, setting('CELL_PP_REREAD_MAX'));
  const chunk = Math.min(MOST_AT_ONCE, setting('CELL_PP_REREAD_BATCH'));
  const vocab = charactersOf(ppDict);
  const readAll = async (boxes: readonly PixelBox[]): Promise<OcrRead[]> =>
    chunk > 1
      ? ppRecBatch(ctx, sessions, vocab, image, boxes, { atOnce: chunk })
      : readAtScales(ppRec, vocab, image, boxes, [false]);
  let changed = 0;
  for (let start = 0; start < most && host.now() < deadline; start += chunk) {
    const cells = suspects.slice(start, Math.min(most, start + chunk)).flatMap((i) => {
      const box = cellBox(image, grid.loc, cellAt(i, grid.loc.cols), REACH);
      return box ? [{ i, box }] : [];
    });
    const reads = await readAll(cells.map(({ box }) => box)).catch(() => []);
    for (const [j, { text, conf }] of reads.entries()) {
      const code = cellCode(text);
      if (!code || conf < setting('CELL_PP_REREAD_CONF') || !declared.has(code)) continue;
      if (adopt(grid, cells[j].i, code, text.replace(/\s/g, '').length > 2)) changed++;
    }
  }
  return changed;
}

/**
 * The cells whose code the key lacks or only has by count, and of those asked for: B, whose first reading it lacks; C,
 * that were changed since; D, that were emptied.
 */
function suspectCells(
  { codes, asRead }: ReadGrid,
  declared: ReadonlySet<string>,
  unverified: ReadonlySet<string>,
  groups: string,
): number[] {
  const groupOf = (i: number): string | null => {
    const [code, first] = [codes[i], asRead[i] ?? null];
    if (code === null) return first && 'D';
    if (!declared.has(codeKey(code)) || unverified.has(codeKey(code))) return 'A';
    if (first === null) return null;
    if (!declared.has(codeKey(first))) return 'B';
    return first === code ? null : 'C';
  };
  return [...codes.keys()].filter((i) => {
    const group = groupOf(i);
    return group === 'A' || (group !== null && groups.includes(group));
  });
}

const [RULED_OUT, READ] = [-12, 0];

/** Later stages that weigh the cell's print find what was read now. */
function adopt({ codes, logits }: ReadGrid, i: number, code: string, isPadded: boolean): boolean {
  const [letter, number] = [LETTERS.indexOf(code[0]), Number(code.slice(1))];
  if (letter < 0) return false;
  const write = (scores: Float32Array, classes: number, read: number) => {
    scores.fill(RULED_OUT, i * classes, (i + 1) * classes);
    scores[i * classes + read] = READ;
  };
  write(logits.letters, LETTER_CLASSES, letter);
  write(logits.numbers, NUMBER_CLASSES, number);
  write(logits.lengths, LENGTH_CLASSES, Number(isPadded));
  logits.emptiness[i] = 0;
  const printed = printedCode(letter, number, isPadded);
  const isNew = codes[i] !== printed;
  codes[i] = printed;
  return isNew;
}
