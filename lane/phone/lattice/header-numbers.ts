/*
 * Tells whether a line of cells along a lattice edge holds ruler numbers instead of beads. Opening
 * a reader picks one model and, where the run allows it, reads the first cells of the four sides
 * together. The function it returns is then called line by line: it takes every second cell, reads
 * these as texts and judges the texts against the line's length. The quick reader keeps its
 * results for the calls that follow, and a line that looks like a ruler to it is read again in
 * full.
 */
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import {
  headerOffset,
  headerVotes,
  isNumericHeader,
  numericHeaderRoundEnd,
  readNumericHeader,
} from '../../rulers/numeric-header.ts';
import { boxKey, narrowReader, rememberingReader } from '../../text/crop-readers.ts';
import { type NativeReader, readAtScales } from '../../text/read.ts';
import type { Cell } from '../cells/print.ts';
import type { PhoneSessions } from '../options.ts';
import type { PhoneRun } from '../state.ts';

/** A line of cells along an edge of the lattice. */
export type Line = { row: number } | { column: number };

export const lengthOf = ({ cols, rows }: GridGeometry, line: Line): number => ('row' in line ? cols : rows);

/**
 * Index i stands for cell 2i of the line, so a line of 7 cells gives 4, at 0, 2, 4 and 6. Texts
 * read from them must stay in this order, because the number expected in each depends on its
 * index.
 */
export const everySecondCell = (lattice: GridGeometry, line: Line): Cell[] =>
  Array.from({ length: Math.ceil(lengthOf(lattice, line) / 2) }, (_, i) =>
    'row' in line ? { column: 2 * i, row: line.row } : { column: line.column, row: 2 * i },
  );

type TextReader = (boxes: readonly PixelBox[]) => Promise<string[]>;

/** Reads the cells of a line as numbers: at a glance where the phone can, and with care what may be a ruler. */
export async function openNumberReader(ctx: EngineContext, run: PhoneRun, lattice: GridGeometry) {
  const model = await numberModel(ctx, run.sessions);
  const full: TextReader = (boxes) => readTwiceAsLarge(run, model, boxes, run.options.nativeReadBoxes);
  const quick = await readFirstRounds(ctx, run, lattice, model);
  // The model and the quick reader are shared by the calls for different lines, so open one reader
  // per lattice and ask it for each edge.
  return async (line: Line): Promise<{ texts: string[]; isRuler: boolean }> => {
    const length = lengthOf(lattice, line);
    const boxes = boxesOf(run.picture, lattice, everySecondCell(lattice, line));
    let texts = await readNumericHeader(boxes, length, quick ?? full, run.isOptimised);
    const votes = texts.filter((text, i) => headerOffset(text, i, length) !== null).length;
    // The quick texts serve to rule a line out. With six or more that fit a numbering, the line is
    // read again with the careful reader, and the verdict rests on those texts alone.
    if (quick && votes >= 6) texts = await readNumericHeader(boxes, length, full, run.isOptimised);
    return { texts, isRuler: isNumericHeader(texts, length) };
  };
}

/** In a phone's page one that runs on the processor: quicker ones misread numbers on coloured bands. */
async function numberModel(ctx: EngineContext, sessions: PhoneSessions): Promise<ModelSession> {
  const { ppRec, ppRecPath } = sessions;
  // Null means that opening was not tried yet. A failure is stored as 'fail', so later calls go
  // straight to the other model instead of trying again.
  if (sessions.ppRecCpu === null && ppRecPath) {
    const opened = ctx.host.openModel(ppRecPath, { executionProviders: ['wasm'] });
    sessions.ppRecCpu = await opened.catch((): 'fail' => 'fail');
  }
  const model = sessions.ppRecCpu && sessions.ppRecCpu !== 'fail' ? sessions.ppRecCpu : ppRec;
  if (!model) throw new Error('no text model');
  return model;
}

/**
 * The far edges are inclusive, so neighbours share no pixel: with origin 10 and pitch 20.4, column
 * 1 covers 30 to 50 and column 2 starts at 51.
 */
const boxesOf = (
  { w, h }: PixelImage,
  { originX, originY, pitchX, pitchY }: GridGeometry,
  cells: readonly Cell[],
): PixelBox[] =>
  cells.map(({ column, row }) => ({
    x0: Math.max(0, Math.round(originX + column * pitchX)),
    y0: Math.max(0, Math.round(originY + row * pitchY)),
    x1: Math.min(w - 1, Math.round(originX + (column + 1) * pitchX) - 1),
    y1: Math.min(h - 1, Math.round(originY + (row + 1) * pitchY) - 1),
  }));

async function readTwiceAsLarge(
  { isOptimised, picture, vocab }: PhoneRun,
  model: ModelSession,
  boxes: readonly PixelBox[],
  read: NativeReader | undefined,
): Promise<string[]> {
  const isNative = isOptimised && read && model.handle;
  const native = isNative ? await read(boxes, model.handle, true).catch(() => null) : null;
  // Texts are matched to boxes by index, so a native answer of another length is dropped whole, as
  // is a failed one, and the engine reads all the boxes.
  const reads: readonly OcrRead[] =
    native?.length === boxes.length ? native : await readAtScales(model, vocab, picture, boxes, [true]);
  return reads.map(({ text }) => text.trim());
}

/** Reads the first cells of all four sides at once and fast: mostly that is enough to see that they are beads. */
async function readFirstRounds(
  ctx: EngineContext,
  run: PhoneRun,
  lattice: GridGeometry,
  model: ModelSession,
): Promise<TextReader | null> {
  const { isOptimised, attempt, options, picture } = run;
  if (!isOptimised || !attempt.tookSeededRulers || !options.nativeReadBoxes || !model.handle) return null;
  const compact = narrowReader(ctx, options.nativeReadBoxes, 96);
  // Results are kept by box, so the cells read here for all sides need not be read again when a
  // single line asks for them.
  const read = rememberingReader<PixelBox, string>(
    boxKey,
    (boxes) => readTwiceAsLarge(run, model, boxes, compact),
    { requested: 0, reused: 0, reads: 0 },
  );
  const { cols, rows } = lattice;
  const lines: Line[] = [{ row: 0 }, { row: rows - 1 }, { column: 0 }, { column: cols - 1 }];
  const first = lines.flatMap((line) => {
    const boxes = boxesOf(picture, lattice, everySecondCell(lattice, line));
    return boxes.slice(0, numericHeaderRoundEnd(boxes.length, headerVotes(lengthOf(lattice, line)), 0));
  });
  // If this first reading fails, the caller gets null and reads each line with the careful reader.
  return read(first).then(
    () => read,
    () => null,
  );
}
