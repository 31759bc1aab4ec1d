import type { EngineContext } from '../../core/context.ts';
import { headerVotes } from '../../rulers/numeric-header.ts';
import { isWritten } from '../cells/marks.ts';
import type { Cell } from '../cells/print.ts';
import { readCells } from '../cells/read.ts';
import { cellCode } from '../codes.ts';
import { everySecondCell, type Line, lengthOf, openNumberReader } from '../lattice/header-numbers.ts';
import { logLine, mark } from '../progress.ts';
import type { LinesReport } from '../reports.ts';
import type { LatticeChoice, PhoneRun } from '../state.ts';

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

/** Answers the sides on which numbers instead of beads were found: T, B, L, R. */
async function takeOffHeaders(ctx: EngineContext, run: PhoneRun, choice: LatticeChoice): Promise<string> {
  // Mostly the cells show at once what they hold, and nobody has to read numbers.
  let reader: ReturnType<typeof openNumberReader> | undefined;
  const texts: Record<string, string[]> = { t: [], b: [], l: [], r: [] };
  const look = async (side: keyof typeof texts, line: Line): Promise<boolean> => {
    try {
      const print = await printAlong(ctx, run, choice, line);
      const needed = headerVotes(lengthOf(choice, line));
      // Numbers of one ruler differ from each other, while codes come again.
      if (print && print.others + new Set(print.codes).size < needed) return false;
      if (print && run.beads && !print.codes.length) return true;
      reader ??= openNumberReader(ctx, run, choice);
      const { texts: read, isRuler } = await (await reader)(line);
      texts[side] = read;
      return isRuler;
    } catch {
      return false;
    }
  };
  const top = await look('t', { row: 0 });
  const bottom = !top && (await look('b', { row: choice.rows - 1 }));
  if (top || bottom) await leaveOut(ctx, run, choice, 'Y', top);
  const left = await look('l', { column: 0 });
  const right = !left && (await look('r', { column: choice.cols - 1 }));
  if (left || right) await leaveOut(ctx, run, choice, 'X', left);
  run.notes.headerProbe = {
    ...Object.fromEntries(Object.entries(texts).map(([side, read]) => [side, read.slice(0, 12)])),
    cpu: run.sessions.ppRecCpu === 'fail' ? 'fail' : run.sessions.ppRecCpu ? 'ok' : 'no',
    w: run.picture.w,
    h: run.picture.h,
    ox: Number(choice.originX.toFixed(2)),
    oy: Number(choice.originY.toFixed(2)),
    pX: Number(choice.pitchX.toFixed(3)),
    pY: Number(choice.pitchY.toFixed(3)),
  };
  return [top && 'T', bottom && 'B', left && 'L', right && 'R'].filter(Boolean).join('');
}

/** The codes of the key that a line's cells show, and how many hold other print; null without the model that reads cells. */
async function printAlong(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  line: Line,
): Promise<{ codes: string[]; others: number } | null> {
  if (!run.sessions.cell) return null;
  const cells = everySecondCell(choice, line);
  const reads = await readCells(ctx, run, choice, cells);
  const codeIn = (i: number) => {
    const code = cellCode(reads[i].text);
    return code && run.key.codes.has(code) ? code : null;
  };
  const isOther = (cell: Cell, i: number) => !codeIn(i) && isWritten(run.picture, choice, cell, run.mark);
  return { codes: reads.flatMap((_, i) => codeIn(i) ?? []), others: cells.filter(isOther).length };
}

const AXES = {
  X: { origin: 'originX', pitch: 'pitchX', count: 'cols', size: 'w' },
  Y: { origin: 'originY', pitch: 'pitchY', count: 'rows', size: 'h' },
} as const;

/**
 * Takes a ruler off the lattice. Where beads go on beyond its other side it lay one line off, else it had one too many.
 * Without the model that reads cells only a ruler at the bottom is taken for a line too many.
 */
async function leaveOut(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  axis: keyof typeof AXES,
  isFirst: boolean,
): Promise<void> {
  const { origin, pitch, count, size } = AXES[axis];
  const beyond = isFirst ? choice[count] : -1;
  const print = await printAlong(ctx, run, choice, axis === 'Y' ? { row: beyond } : { column: beyond });
  const isOff = print ? print.codes.length > 0 : axis === 'X' || isFirst;
  const moved = choice[origin] + (isFirst ? choice[pitch] : -choice[pitch]);
  if (!isOff) {
    choice[count]--;
    if (isFirst) choice[origin] = moved;
  } else if (moved >= -2 && moved + choice[count] * choice[pitch] <= run.picture[size] + 2) {
    choice[origin] = moved;
  }
}
