import { bucketsOf, nearestBucket } from '../../cells/buckets.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { bodyColours } from '../cells/body-colours.ts';
import { cellAt, isPrinted } from '../cells/print.ts';
import { readCells } from '../cells/read.ts';
import { type SwatchMatch, swatchMatch } from '../cells/swatch-match.ts';
import { cellCode } from '../codes.ts';
import type { Key } from '../key.ts';
import { decline, isOverBudget, logLine } from '../progress.ts';
import type { CellsRead, LatticeChoice, PhoneRun } from '../state.ts';

/** Cells read between two looks at the clock. */
const AT_ONCE = 256;
/** So many cells of a code show its colour. */
const FEWEST = 3;
/** From here on the phone's colour reader is believed against a text. */
const SURE_COLOUR = 0.85;

/** Reads every cell, by colour where that balances the declared quantities, else by its text. */
export async function readAllCells(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { choice, key } = run;
  if (!choice) return;
  // Colours alone mix up beads that look alike: reading is better where it costs next to nothing.
  const colours = run.sessions.cell ? null : await matchColours(ctx, run, choice);
  if (colours && colours.diffSum <= Math.max(4, 0.01 * key.sum)) {
    const { codes, confs, blanks } = colours;
    run.cells = { codes, confs, blanks, byColour: colours, route: 'swmatch' };
    return;
  }
  const read = await readTexts(ctx, run, choice);
  if (!read) return decline(ctx, run, '全读超时');
  const { doubtful, ...cells } = read;
  const byColour = colours ?? (await matchColours(ctx, run, choice, cells.codes));
  run.cells = { ...cells, byColour, route: 'vozazo' };
  await askForColours(ctx, run, choice, run.cells);
  fillUp(run.cells, key, doubtful);
  if (byColour) fillUp(run.cells, key, coloursSeen(run, choice, run.cells, byColour));
  fillLikeOthers(run, choice, run.cells);
}

/** Cells whose codes were read show their beads' colours better than the legend does. */
function seenColours(
  { picture }: PhoneRun,
  choice: LatticeChoice,
  codes: CellsRead['codes'],
): Map<string, Rgb> {
  const colours = bodyColours(picture, choice).map(({ colour }) => colour);
  const seen = [...bucketsOf(codes, colours).values()].filter(({ cells }) => cells.length >= FEWEST);
  return new Map(seen.map(({ code, colour }) => [code, colour]));
}

async function matchColours(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
  read: CellsRead['codes'] = [],
): Promise<SwatchMatch | null> {
  if (!ctx.setting('VOZAZO_SWMATCH')) return null;
  const key = { ...run.key, colours: new Map([...run.key.colours, ...seenColours(run, choice, read)]) };
  return swatchMatch(run.picture, choice, key, run.legend).catch((error) => {
    logLine(ctx, `[SWMATCH] 异常弃权: ${error}`);
    return null;
  });
}

/** What a cell may hold, by its number, and how sure that is. */
type Guesses = Map<number, { code: string; conf: number }>;

/** Null when the time is up. */
async function readTexts(
  ctx: EngineContext,
  run: PhoneRun,
  choice: LatticeChoice,
): Promise<(Pick<CellsRead, 'codes' | 'confs' | 'blanks'> & { doubtful: Guesses }) | null> {
  const { cols, rows } = choice;
  const codes = new Array<string | null>(cols * rows).fill(null);
  const confs = new Float32Array(codes.length);
  const blanks = new Set<number>();
  const doubtful: Guesses = new Map();
  const least = ctx.setting('VOZAZO_READ_CONF');
  // The cell model knows itself where nothing is printed, also of codes that hardly stand out.
  const mayHoldCode = (i: number) => run.sessions.cell || isPrinted(run.picture, choice, cellAt(i, cols));
  const printed = [...codes.keys()].filter((i) => mayHoldCode(i) || void blanks.add(i));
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
      const { text, conf } = reads[at];
      const code = cellCode(text);
      if (!text && run.sessions.cell) blanks.add(i);
      if (!code || !run.key.codes.has(code)) continue;
      if (conf < least) {
        doubtful.set(i, { code, conf });
        continue;
      }
      codes[i] = code;
      confs[i] = conf;
    }
  }
  return { codes, confs, blanks, doubtful };
}

/** Gives cells without a code the one that they may hold, as long as the key has more of it. */
function fillUp({ codes, confs, blanks }: CellsRead, { declared }: Key, guesses: Guesses): void {
  const left = new Map(declared);
  const take = (code: string) => left.set(code, (left.get(code) ?? 0) - 1);
  for (const code of codes) if (code) take(code);
  for (const [i, { code, conf }] of guesses) {
    if (codes[i] || !((left.get(code) ?? 0) > 0)) continue;
    codes[i] = code;
    confs[i] = conf;
    blanks.delete(i);
    take(code);
  }
}

/** From there on a colour tells a bead where the cell model saw none: it doesn't know every way to print a code. */
const SURE_BEAD = 0.8;

function coloursSeen(
  { picture }: PhoneRun,
  choice: LatticeChoice,
  { blanks }: CellsRead,
  { codes, confs }: SwatchMatch,
): Guesses {
  const isBead = (i: number) =>
    !blanks.has(i) || (confs[i] >= SURE_BEAD && isPrinted(picture, choice, cellAt(i, choice.cols)));
  return new Map(codes.flatMap((code, i) => (code && isBead(i) ? [[i, { code, conf: confs[i] }]] : [])));
}

/** Beads of one colour have one code. */
const ALIKE = 12;
const GUESSED = 0.5;

function fillLikeOthers(
  { picture }: PhoneRun,
  choice: LatticeChoice,
  { codes, confs, blanks }: CellsRead,
): void {
  const unread = [...codes.keys()].filter((i) => codes[i] === null && !blanks.has(i));
  if (!unread.length) return;
  const colours = bodyColours(picture, choice).map(({ colour }) => colour);
  const buckets = bucketsOf(codes, colours);
  for (const i of unread) {
    const { nearest, apart } = nearestBucket(buckets, colours[i], ({ cells }) => cells.length >= FEWEST);
    if (!nearest || apart >= ALIKE) continue;
    codes[i] = nearest.code;
    confs[i] = GUESSED;
  }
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
