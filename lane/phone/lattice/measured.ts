/*
 * Adds candidate lattices to a shared list, from long lines in the picture, a line model, the
 * phone's own line finder and the printed rulers. Each way measures pitch and origin and derives
 * counts of rows and columns, often with neighbouring counts, since a measured count may be off by
 * one or two. Counts from the title go in ahead of measured ones where both exist. Errors in a
 * measurement are logged and leave the candidates already found in place.
 */
import type { EngineContext } from '../../core/context.ts';
import { luma709 } from '../../image/luma.ts';
import { measureLongLines } from '../../lattice/long-lines.ts';
import { rulerOcrRead } from '../../rulers/four-sides.ts';
import { measureLineLattice } from '../lines/detect.ts';
import { isOverBudget, logLine, mark } from '../progress.ts';
import type { LinesReport } from '../reports.ts';
import type { PhoneRun } from '../state.ts';
import { type Candidates, cellsOf } from './candidates.ts';

/**
 * Pairs here are changes to rows first, then columns.
 */
const AROUND = [
  [0, 0],
  [0, -1],
  [-1, 0],
  [-1, -1],
] as const;
const FEWER = [...AROUND, [-2, -2], [0, -2], [-2, 0]] as const;
const AROUND_LINES = [
  [0, 0],
  [0, -1],
  [-1, 0],
  [0, 1],
  [1, 0],
  [-1, -1],
  [1, 1],
] as const;

/**
 * The weaker of the two directions must reach this strength before the phone's lines become
 * candidates.
 */
const CLEAR = 0.1;

/** Adds lattices measured on the picture by other ways than the first one. None of them may fail the reading. */
export async function addMeasured(ctx: EngineContext, run: PhoneRun, found: Candidates): Promise<void> {
  // Kept as functions so that each starts inside the try block below, one after the other, and a
  // failure in the first still lets the second run.
  const attempts = [
    () => ctx.setting('LSD_LATTICE') && addFromEdges(run, found),
    () => ctx.setting('PPDGEO') && addFromModel(run, found),
  ];
  for (const attempt of attempts) {
    try {
      await attempt();
    } catch (error) {
      logLine(ctx, `candidates: ${error}`);
    }
  }
}

function addFromEdges({ picture: { rgb, w, h } }: PhoneRun, found: Candidates): void {
  // The picture holds three values per pixel, so pixel i starts at i * 3.
  const luma = Float64Array.from({ length: w * h }, (_, i) => luma709(rgb, i * 3));
  const [X, Y] = [measureLongLines(luma, w, h, 'X'), measureLongLines(luma, w, h, 'Y')];
  if (!X || !Y) return;
  const lattice = { pitchX: X.pitch, pitchY: Y.pitch, originX: X.first, originY: Y.first };
  // For 50 rows and 40 columns this adds 50×40, 50×39, 49×40 and 49×39, then 48×38, 50×38 and
  // 48×40, all with the same pitch and origin.
  for (const [rows, cols] of FEWER) {
    found.add({ tag: 'LSD', rows: Y.cells + rows, cols: X.cells + cols, ...lattice });
  }
}

async function addFromModel({ sessions, picture, lines, title }: PhoneRun, found: Candidates): Promise<void> {
  if (!sessions.linesGeo) return;
  // Lines already measured for the run are used again; the model runs only where there are none.
  const lattice = lines ?? (await measureLineLattice(sessions.linesGeo, picture));
  if (!lattice) return;
  const { rows, cols, pitchX, pitchY, originX, originY } = lattice;
  // The lines may go on through a legend or start late; the title knows how many count.
  if (title?.cols && title.rows) {
    found.add({ tag: '标题', rows: title.rows, cols: title.cols, pitchX, pitchY, originX, originY });
  }
  found.add({ tag: 'PPDGEO', rows, cols, pitchX, pitchY, originX, originY });
}

const rounded = (value: number, digits: number): number => Number(value.toFixed(digits));

/** Asks the phone for the chart's lines; what it says is also part of the answer. */
export async function askForLines(
  ctx: EngineContext,
  { options, loc, title }: PhoneRun,
  found: Candidates,
): Promise<LinesReport | null> {
  const { nativeLines } = options;
  if (!nativeLines || !ctx.setting('LINES_GEO')) return null;
  try {
    // The answer for 'v' supplies the pitch and phase of the rows, and 'h' those of the columns.
    // Swapping them would turn the lattice on its side.
    const Y = await nativeLines('v');
    const X = await nativeLines('h');
    if (Math.min(X.strength, Y.strength) >= CLEAR) {
      const lattice = { pitchX: X.pitch, pitchY: Y.pitch, originX: X.phase, originY: Y.phase };
      // Before the others, which may have the same counts.
      if (title?.cols && title.rows)
        found.add({ tag: 'LINES题', rows: title.rows, cols: title.cols, ...lattice });
      // The width of the lattice found so far is kept and divided by the new pitch: 40 columns of
      // 10 pixels span 400, which at a pitch of 8 makes 50 columns.
      const cols = Math.round((loc.cols * loc.pitchX) / X.pitch);
      const rows = Math.round((loc.rows * loc.pitchY) / Y.pitch);
      for (const [more, wider] of AROUND_LINES) {
        found.add({ tag: 'LINES', rows: rows + more, cols: cols + wider, ...lattice });
      }
    }
    // Weak lines are reported too, although they added no candidate.
    return {
      pitchY: rounded(Y.pitch, 2),
      pitchX: rounded(X.pitch, 2),
      phaseY: rounded(Y.phase, 1),
      phaseX: rounded(X.phase, 1),
      sY: rounded(Y.strength, 3),
      sX: rounded(X.strength, 3),
    };
  } catch (error) {
    logLine(ctx, `lines: ${error}`);
    return null;
  }
}

const ENOUGH = 8;

/** Reads the rulers digit by digit where the lattice found doesn't fit the number of beads. */
export async function addFromRulers(ctx: EngineContext, run: PhoneRun, found: Candidates): Promise<void> {
  const { loc, sessions, picture, title, key } = run;
  const total = title?.total ?? key.sum;
  const cells = cellsOf(loc);
  // Within 12 percent counts as fitting: for 1000 beads, any lattice of 880 to 1120 cells is left
  // alone.
  const isNear = Math.abs(cells - total) <= 0.12 * total;
  if (
    found.list.length >= ENOUGH ||
    isOverBudget(ctx, run) ||
    total < 36 ||
    isNear ||
    !sessions.chipDigitText
  )
    return;
  // Far more cells than beads suggests a pitch that is too fine. With 4000 cells for 1000 beads a
  // pitch of 10 is searched as 20, which would quarter the cells.
  const scale = cells > 1.5 * total ? 2 : 1;
  const pitches = { X: loc.pitchX * scale, Y: loc.pitchY * scale };
  // A copy, so that the longer limit holds for this reading and the caller's context keeps its
  // own.
  const longer = { ...ctx, setting: withRulerTime(ctx) };
  try {
    const ruler = await rulerOcrRead(longer, sessions.chipDigitText, picture, pitches);
    mark(ctx, run, 'ruler');
    // One ruler is enough, as the count of the other side follows from the lattice's extent below.
    if (!ruler.cols && !ruler.rows) return;
    // A pitch the rulers don't give falls back to the one found before, not to the doubled one.
    const { pitchX = loc.pitchX, pitchY = loc.pitchY, originX, originY } = ruler;
    found.add({
      tag: '标尺直读',
      cols: ruler.cols ?? (loc.cols * loc.pitchX) / pitchX,
      rows: ruler.rows ?? (loc.rows * loc.pitchY) / pitchY,
      pitchX,
      pitchY,
      ...(originX !== undefined && { originX }),
      ...(originY !== undefined && { originY }),
    });
  } catch (error) {
    logLine(ctx, `ruler: ${error}`);
  }
}

/** The rulers' reader has a time limit of its own, which a phone may need longer for. */
function withRulerTime({ setting }: EngineContext): EngineContext['setting'] {
  // Looked up once here; the returned function answers with it for the one name and passes other
  // names on.
  const longer = setting('VOZAZO_ROCR_MS');
  return ((name) => (name === 'ROCR_MS' ? longer : setting(name))) as EngineContext['setting'];
}
