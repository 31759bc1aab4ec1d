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
import type { PhoneSessions } from '../options.ts';
import { logLine, mark } from '../progress.ts';
import type { LatticeChoice, LinesReport, PhoneRun } from '../state.ts';

const CLEAR = 0.1;

/** Puts the chosen lattice on the lines that the phone measured, and takes rulers inside the chart's frame off it. */
export async function refineLattice(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { choice, linesReport, cellReads } = run;
  mark(ctx, run, 'refine');
  if (choice && linesReport) snapToLines(choice, linesReport);
  const reader = choice && ctx.setting('HEADER_PROBE') ? await numberReader(ctx, run.sessions) : null;
  if (choice && reader) {
    choice.tag += '|HP';
    try {
      choice.tag += `|HP${await takeOffHeaders(ctx, run, choice, reader)}`;
    } catch (error) {
      logLine(ctx, `header: ${error}`);
    }
  }
  mark(ctx, run, `cellCache hit=${cellReads.hit} miss=${cellReads.miss}`);
}

/** In a phone's page one that runs on the processor: quicker ones misread numbers on coloured bands. */
async function numberReader(ctx: EngineContext, sessions: PhoneSessions): Promise<ModelSession | null> {
  const { ppRec, ppRecPath } = sessions;
  if (sessions.ppRecCpu === null && ppRecPath) {
    const opened = ctx.host.openModel(ppRecPath, { executionProviders: ['wasm'] });
    sessions.ppRecCpu = await opened.catch((): 'fail' => 'fail');
  }
  return sessions.ppRecCpu && sessions.ppRecCpu !== 'fail' ? sessions.ppRecCpu : ppRec;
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

/** Answers the sides on which numbers instead of beads were found: T, B, L, R. */
async function takeOffHeaders(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  model: ModelSession,
): Promise<string> {
  const { picture } = run;
  const full: TextReader = (boxes) => readTwiceAsLarge(run, model, boxes, run.options.nativeReadBoxes);
  const quick = await readFirstRounds(ctx, run, choice, model);
  const texts: Record<string, string[]> = { t: [], b: [], l: [], r: [] };
  const look = async (side: keyof typeof texts, line: Line): Promise<boolean> => {
    const length = 'row' in line ? choice.cols : choice.rows;
    const boxes = everySecondCell(picture, choice, line);
    try {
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

function everySecondCell({ w, h }: PixelImage, choice: LatticeChoice, line: Line): PixelBox[] {
  const { originX, originY, pitchX, pitchY, cols, rows } = choice;
  const count = 'row' in line ? cols : rows;
  return Array.from({ length: Math.ceil(count / 2) }, (_, i) => {
    const [column, row] = 'row' in line ? [2 * i, line.row] : [line.column, 2 * i];
    return {
      x0: Math.max(0, Math.round(originX + column * pitchX)),
      y0: Math.max(0, Math.round(originY + row * pitchY)),
      x1: Math.min(w - 1, Math.round(originX + (column + 1) * pitchX) - 1),
      y1: Math.min(h - 1, Math.round(originY + (row + 1) * pitchY) - 1),
    };
  });
}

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
    const boxes = everySecondCell(picture, choice, line);
    return boxes.slice(0, numericHeaderRoundEnd(boxes.length, headerVotes('row' in line ? cols : rows), 0));
  });
  return read(first).then(
    () => read,
    () => null,
  );
}
