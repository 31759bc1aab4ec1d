import type { EngineContext } from '../../core/context.ts';
import { cellAt, isPrinted } from '../cells/print.ts';
import { readCells } from '../cells/read.ts';
import { type SwatchMatch, swatchMatch } from '../cells/swatch-match.ts';
import { cellCode } from '../codes.ts';
import { decline, isOverBudget, logLine } from '../progress.ts';
import type { CellsRead, LatticeChoice, PhoneRun } from '../state.ts';

/** Cells read between two looks at the clock. */
const AT_ONCE = 256;
/** From here on the phone's colour reader is believed against a text. */
const SURE_COLOUR = 0.85;

/** Reads every cell, by colour where that balances the declared quantities, else by its text. */
export async function readAllCells(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { choice, key } = run;
  if (!choice) return;
  const byColour = await matchColours(ctx, run, choice);
  if (byColour && byColour.diffSum <= Math.max(4, 0.01 * key.sum)) {
    const { codes, confs, blanks } = byColour;
    run.cells = { codes, confs, blanks, byColour, route: 'swmatch' };
    return;
  }
  const cells = await readTexts(ctx, run, choice);
  if (!cells) return decline(ctx, run, '全读超时');
  run.cells = { ...cells, byColour, route: 'vozazo' };
  await askForColours(ctx, run, choice, run.cells);
}

async function matchColours(
  ctx: EngineContext,
  { picture, key, legend }: PhoneRun,
  choice: LatticeChoice,
): Promise<SwatchMatch | null> {
  if (!ctx.setting('VOZAZO_SWMATCH')) return null;
  return swatchMatch(picture, choice, key, legend).catch((error) => {
    logLine(ctx, `[SWMATCH] 异常弃权: ${error}`);
    return null;
  });
}

/** Null when the time is up. */
async function readTexts(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
): Promise<Pick<CellsRead, 'codes' | 'confs' | 'blanks'> | null> {
  const { cols, rows } = choice;
  const codes = new Array<string | null>(cols * rows).fill(null);
  const confs = new Float32Array(codes.length);
  const all = [...codes.keys()];
  const printed = all.filter((i) => isPrinted(run.picture, choice, cellAt(i, cols)));
  const least = ctx.setting('VOZAZO_READ_CONF');
  for (let start = 0; start < printed.length; start += AT_ONCE) {
    if (isOverBudget(ctx, run)) return null;
    const part = printed.slice(start, start + AT_ONCE);
    const reads = await readCells(
      ctx,
      run,
      choice,
      part.map((i) => cellAt(i, cols)),
    );
    for (const [at, i] of part.entries()) {
      const code = cellCode(reads[at].text);
      if (!code || !run.key.codes.has(code) || reads[at].conf < least) continue;
      codes[i] = code;
      confs[i] = reads[at].conf;
    }
  }
  const isInked = new Set(printed);
  return { codes, confs, blanks: new Set(all.filter((i) => !isInked.has(i))) };
}

/** Lets the phone's own reader of colours fill gaps, and overrule texts too small to be read well. */
async function askForColours(
  ctx: EngineContext,
  { options, key }: PhoneRun,
  choice: LatticeChoice,
  cells: CellsRead,
): Promise<void> {
  if (!options.nativeColor || !ctx.setting('VOZAZO_COLOR')) return;
  const { cols, rows, originX, originY, pitchX, pitchY } = choice;
  const { codes, confs } = cells;
  try {
    const lattice = { cols, rows, originX, originY, pitchX, pitchY };
    const seen = await options.nativeColor(lattice, [...key.codes]);
    if (seen.codes.length !== codes.length) {
      cells.phoneColoursError = `badlen:${seen.codes.length}`;
      return;
    }
    const isSmall = Math.min(pitchX, pitchY) < ctx.setting('VOZAZO_COLOR_OVERRULE_PITCH');
    const report = { fixed: 0, overruled: 0, ms: Math.round(seen.readMs ?? 0) };
    for (const [i, code] of seen.codes.entries()) {
      if (!code || code === codes[i]) continue;
      if (codes[i] && !(isSmall && seen.confs[i] >= SURE_COLOUR)) continue;
      report[codes[i] ? 'overruled' : 'fixed']++;
      codes[i] = code;
      confs[i] = seen.confs[i];
    }
    cells.phoneColours = report;
  } catch (error) {
    cells.phoneColoursError = error instanceof Error ? error.message : String(error);
    logLine(ctx, `colours: ${error}`);
  }
}
