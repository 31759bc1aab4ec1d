import type { EngineContext } from '../../core/context.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../glyph/ink.ts';
import type { PixelImage } from '../../image/types.ts';
import {
  headerOffset,
  headerVotes,
  isNumericHeader,
  numericHeaderRoundEnd,
  readNumericHeader,
} from '../../rulers/numeric-header.ts';
import { compactPpReader, makePpCropReader, ppCropKey } from '../../text/crop-readers.ts';
import { type NativeReader, ppRecVariants } from '../../text/read.ts';
import { isWritten } from '../cells/marks.ts';
import type { Cell } from '../cells/print.ts';
import { readCells } from '../cells/read.ts';
import { cellCode } from '../codes.ts';
import type { PhoneSessions } from '../options.ts';
import { logLine, mark } from '../progress.ts';
import type { LatticeChoice, LinesReport, PhoneRun } from '../state.ts';

const CLEAR = 0.1;

/** Puts the chosen lattice on the lines that the phone measured, and takes rulers inside the chart's frame off it. */
export async function refineLattice(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { choice, linesReport, cellReads } = run;
  mark(ctx, run, 'refine');
  if (choice && linesReport) snapToLines(choice, linesReport);
  if (choice && run.sessions.ppRec && ctx.setting('HEADER_PROBE')) {
    choice.tag += '|HP';
    try {
      choice.tag += `|HP${await takeOffHeaders(ctx, run, choice)}`;
    } catch (error) {
      logLine(ctx, `header: ${error}`);
    }
  }
  mark(ctx, run, `cellCache hit=${cellReads.hit} miss=${cellReads.miss}`);
}

/** In a phone's page one that runs on the processor: quicker ones misread numbers on coloured bands. */
async function numberModel(ctx: EngineContext, sessions: PhoneSessions): Promise<ModelSession> {
  const { ppRec, ppRecPath } = sessions;
  if (sessions.ppRecCpu === null && ppRecPath) {
    const opened = ctx.host.openModel(ppRecPath, { executionProviders: ['wasm'] });
    sessions.ppRecCpu = await opened.catch((): 'fail' => 'fail');
  }
  const model = sessions.ppRecCpu && sessions.ppRecCpu !== 'fail' ? sessions.ppRecCpu : ppRec;
  if (!model) throw new Error('no text model');
  return model;
}

function snapToLines(choice: LatticeChoice, { sX, sY, phaseX, phaseY }: LinesReport): void {
  if (sX < CLEAR || sY < CLEAR || choice.tag.includes('PPDGEO')) return;
  choice.originX = snapAxis(choice.originX, phaseX, choice.pitchX);
  choice.originY = snapAxis(choice.originY, phaseY, choice.pitchY);
}

/** The nearest line of a comb; half a pixel off is near enough. */
export function snapAxis(origin: number, phase: number, pitch: number): number {
  const line = phase + Math.round((origin - phase) / pitch) * pitch;
  return Math.abs(line - origin) > 0.5 ? line : origin;
}

type Line = { row: number } | { column: number };
type TextReader = (boxes: readonly PixelBox[]) => Promise<string[]>;

/** Reads cells with care, and where a phone does so itself, also at a glance. */
interface NumberReaders {
  full: TextReader;
  quick: TextReader | null;
}

async function openReaders(ctx: EngineContext, run: PhoneRun, choice: LatticeChoice): Promise<NumberReaders> {
  const model = await numberModel(ctx, run.sessions);
  return {
    full: (boxes) => readTwiceAsLarge(run, model, boxes, run.options.nativeReadBoxes),
    quick: await readFirstRounds(ctx, run, choice, model),
  };
}

/** Answers the sides on which numbers instead of beads were found: T, B, L, R. */
async function takeOffHeaders(ctx: EngineContext, run: PhoneRun, choice: LatticeChoice): Promise<string> {
  const { picture } = run;
  // Mostly the cells show at once that they hold beads, and nobody has to read numbers.
  let opened: Promise<NumberReaders> | undefined;
  const texts: Record<string, string[]> = { t: [], b: [], l: [], r: [] };
  const look = async (side: keyof typeof texts, line: Line): Promise<boolean> => {
    const length = 'row' in line ? choice.cols : choice.rows;
    const cells = everySecondCell(choice, line);
    const boxes = boxesOf(picture, choice, cells);
    try {
      if ((await mostNumbers(ctx, run, choice, cells)) < headerVotes(length)) return false;
      opened ??= openReaders(ctx, run, choice);
      const { full, quick } = await opened;
      let read = await readNumericHeader(boxes, length, quick ?? full, run.isOptimised);
      const votes = read.filter((text, i) => headerOffset(text, i, length) !== null).length;
      if (quick && votes >= 6) read = await readNumericHeader(boxes, length, full, run.isOptimised);
      texts[side] = read;
      return isNumericHeader(read, length);
    } catch {
      return false;
    }
  };
  const { pitchX, pitchY } = choice;
  const top = await look('t', { row: 0 });
  const bottom = !top && (await look('b', { row: choice.rows - 1 }));
  if (top && choice.originY + (choice.rows + 1) * pitchY <= picture.h + 2) choice.originY += pitchY;
  else if (bottom) choice.rows--;
  const left = await look('l', { column: 0 });
  const right = !left && (await look('r', { column: choice.cols - 1 }));
  if (left && choice.originX + (choice.cols + 1) * pitchX <= picture.w + 2) choice.originX += pitchX;
  else if (right && choice.originX - pitchX >= -2) choice.originX -= pitchX;
  run.notes.headerProbe = {
    ...Object.fromEntries(Object.entries(texts).map(([side, read]) => [side, read.slice(0, 12)])),
    w: picture.w,
    h: picture.h,
    ox: Number(choice.originX.toFixed(2)),
    oy: Number(choice.originY.toFixed(2)),
    pX: Number(pitchX.toFixed(3)),
    pY: Number(pitchY.toFixed(3)),
  };
  return [top && 'T', bottom && 'B', left && 'L', right && 'R'].filter(Boolean).join('');
}

/** How many of a line's cells can hold numbers of one ruler: those differ from each other, while codes come again. */
async function mostNumbers(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  cells: readonly Cell[],
): Promise<number> {
  if (!run.sessions.cell) return cells.length;
  const reads = await readCells(ctx, run, choice, cells);
  const codes = reads.map(({ text }) => {
    const code = cellCode(text);
    return code && run.key.codes.has(code) ? code : null;
  });
  const others = cells.filter((cell, i) => !codes[i] && isWritten(run.picture, choice, cell, run.mark));
  return others.length + new Set(codes.filter(Boolean)).size;
}

function everySecondCell({ cols, rows }: LatticeChoice, line: Line): Cell[] {
  const count = 'row' in line ? cols : rows;
  return Array.from({ length: Math.ceil(count / 2) }, (_, i) =>
    'row' in line ? { column: 2 * i, row: line.row } : { column: line.column, row: 2 * i },
  );
}

const boxesOf = (
  { w, h }: PixelImage,
  { originX, originY, pitchX, pitchY }: LatticeChoice,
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
  const reads: readonly OcrRead[] =
    native?.length === boxes.length
      ? native
      : await ppRecVariants(model, vocab, picture.rgb, picture.w, boxes, [true]);
  return reads.map(({ text }) => text.trim());
}

/** Reads the first cells of all four sides at once and fast: mostly that is enough to see that they are beads. */
async function readFirstRounds(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  model: ModelSession,
): Promise<TextReader | null> {
  const { isOptimised, attempt, options, picture } = run;
  if (!isOptimised || !attempt.tookSeededRulers || !options.nativeReadBoxes || !model.handle) return null;
  const compact = compactPpReader(ctx, options.nativeReadBoxes, 96);
  const read = makePpCropReader<PixelBox, string>(
    ppCropKey,
    (boxes) => readTwiceAsLarge(run, model, boxes, compact),
    { requested: 0, reused: 0, reads: 0 },
  );
  const { cols, rows } = choice;
  const lines: Line[] = [{ row: 0 }, { row: rows - 1 }, { column: 0 }, { column: cols - 1 }];
  const first = lines.flatMap((line) => {
    const boxes = boxesOf(picture, choice, everySecondCell(choice, line));
    return boxes.slice(0, numericHeaderRoundEnd(boxes.length, headerVotes('row' in line ? cols : rows), 0));
  });
  return read(first).then(
    () => read,
    () => null,
  );
}
