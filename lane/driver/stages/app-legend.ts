import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { type AppLegend, type AppLegendSource, readAppLegend } from '../../legend/app-style/read.ts';
import { EXPLAINS, explained } from '../../legend/explained.ts';
import { type Legend, marksOf } from '../../legend/legend.ts';
import { gridBox } from '../../legend/lines/read-key.ts';
import { onWhitePaper } from '../../legend/paper/white-paper.ts';
import { rulerCredible } from '../../rulers/band.ts';
import { detectRulerBand } from '../../rulers/bottom-band.ts';
import { renameKey, replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';
import { colourBars } from './declared-key.ts';
import { countCodes } from './legend-read.ts';

const MIN_KEYS = 3;
/** Grids with fewer beads can't tell a good key from a bad one. */
const MIN_BEADS = 200;

type Reading = Extract<AppLegend, { dbg: AppLegendSource }> & { legend: Record<string, number> };

/** Looks for a key as pattern apps export it where the readers before found none, or hardly any of it. */
export async function readAppKey(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { legend } = run;
  const { declared } = legend;
  if (legend.isAbsent) return;
  const keys = Object.keys(declared ?? {}).length;
  const isMissing = !keys || isCutShort(ctx, run, keys);
  const reading = isMissing || isScanPoor(ctx, run) ? await readApp(ctx, run) : null;
  if (!reading) return;
  const read = { ...reading.legend };
  if (isMissing || !declared) {
    if (Object.keys(read).length > keys) adopt(ctx, run, reading, read);
  } else if (isBetter(ctx, run, reading, declared)) {
    adopt(ctx, run, reading, isOwnLayout(reading) ? read : { ...declared, ...read });
  }
}

/** Whether the key was read block by block, and hardly any block for a chart of so many beads. */
function isScanPoor({ setting }: EngineContext, run: RecognitionRun): boolean {
  const { legend, grid } = run;
  const { scan, source } = legend;
  const isScanned = scan && source === scan.dbg && typeof source === 'object' && !source.gridSynth;
  if (!isScanned || colourBars(run) || grid.filled <= MIN_BEADS) return false;
  const read = (source.items ?? '').split(' ').filter((word) => !word.startsWith('?')).length;
  return setting('QTY_NEWLAYOUT') || (read > 0 && read < Math.max(8, Math.round(0.02 * grid.filled)));
}

/** A key of one or two colours right above a ruler band: the search for it ended there. */
function isCutShort(
  { setting }: EngineContext,
  { picture, grid: { loc } }: RecognitionRun,
  keys: number,
): boolean {
  if (!setting('LEGEND_RULER_FIX') || keys >= MIN_KEYS) return false;
  const gridBottom = Math.ceil(loc.originY + loc.rows * loc.pitchY);
  return rulerCredible(gridBottom, detectRulerBand(picture), picture.h);
}

/** Looks for a key in the lower part of the picture only, when hardly any of it is known after all. */
export async function readLowerKey(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { setting } = ctx;
  const { legend, sessions, picture, grid } = run;
  if (!setting('LEGZ_ON') || Object.keys(legend.declared ?? {}).length >= MIN_KEYS) return;
  const models = { code: sessions.stripLegend, digit: sessions.appQtyApp ?? sessions.appQty };
  const part = setting('LEGZ_FRAC');
  const found = await readAppLegend(ctx, models, picture, { loc: grid.loc, codes: null }, part).catch(
    () => null,
  );
  const nc = Object.keys(found?.legend ?? {}).length;
  if (!found?.legend || nc < MIN_KEYS) return;
  const items = ('items' in found.dbg && found.dbg.items) || '';
  legend.unverified.clear();
  replaceLegend(run, found.legend, { nc, items, route: 'bottomband', gridSynth: false, app: true });
}

/** The reading, when it names enough of the grid's beads to be this chart's key. */
async function readApp(ctx: EngineContext, run: RecognitionRun): Promise<Reading | null> {
  const { sessions, picture, grid, marks } = run;
  const loc = { ...grid.loc, rows: grid.rows };
  const page = onWhitePaper(picture, gridBox(picture, loc));
  const models = { code: sessions.stripLegend, digit: sessions.appQtyApp ?? sessions.appQty };
  const top = marks.legendRows && marks.legendRows.y0 / picture.h;
  const found = await readAppLegend(ctx, models, page, { loc, codes: grid.codes }, top ?? undefined);
  if (!found.legend || Object.keys(found.legend).length < MIN_KEYS) return null;
  const isKey = marks.legendRows || explained(Object.keys(found.legend), countCodes(grid)) >= EXPLAINS;
  return isKey ? { ...found, legend: found.legend } : null;
}

/** The code stands on the block and the quantity elsewhere: a layout that the reader of blocks can't know. */
const isOwnLayout = ({ dbg }: Reading): boolean => 'cib' in dbg && dbg.cib > 0.5;

function isBetter(
  { setting }: EngineContext,
  { grid, sessions }: RecognitionRun,
  reading: Reading,
  declared: Legend,
): boolean {
  if (setting('QTY_GATE_OLD') || !sessions.appQtyApp) {
    const more = Object.keys(reading.legend).length - Object.keys(declared).length;
    return isOwnLayout(reading) || more > 0 || ('big' in reading.dbg && more === 0);
  }
  const counts = countCells(grid.codes);
  const borneOut = (legend: Legend) =>
    Object.entries(legend).filter(
      ([key, quantity]) => (counts.get(codeKey(key)) ?? 0) >= Math.max(1, 0.1 * (quantity ?? 0)),
    ).length;
  const found = borneOut(reading.legend);
  return isOwnLayout(reading) ? found >= MIN_KEYS : found >= borneOut(declared) + 2;
}

/**
 * Takes the reading over. A quantity counts as printed when the grid says the same, and stands when it comes near that;
 * one that wasn't found is counted in the grid.
 */
function adopt(
  ctx: EngineContext,
  run: RecognitionRun,
  { dbg, blockOf, legend: read }: Reading,
  key: Legend,
): void {
  const { legend, grid } = run;
  const counts = countCells(grid.codes);
  for (const [code, quantity] of Object.entries(read)) {
    const count = counts.get(code) ?? 0;
    const isFound = 'qtySrc' in dbg ? code in dbg.qtySrc : !('gfill' in dbg && dbg.gfill?.includes(code));
    if (!isFound) key[code] = count;
    for (const codes of [legend.printed, legend.unverified]) codes.delete(code);
    if (isFound && quantity === count) legend.printed.add(code);
    else if (isFound && isTrusted(ctx, quantity, count) && 'qtySrc' in dbg && dbg.qtySrc[code] !== 'F') {
      legend.trusted.add(code);
    } else legend.unverified.add(code);
  }
  legend.blockOf = { ...legend.blockOf, ...blockOf };
  replaceLegend(run, key, { ...dbg });
}

const isTrusted = ({ setting }: EngineContext, quantity: number, count: number): boolean =>
  setting('QTY_TRUST') &&
  quantity >= setting('QTY_TRUST_LO') * count &&
  quantity <= setting('QTY_TRUST_HI') * count;

/** Gives a quantity whose code the grid hardly shows to the undeclared code with about as many beads. */
export function renameMisread(_: EngineContext, run: RecognitionRun): void {
  const { declared } = run.legend;
  const { app, gridSynth } = marksOf(run.legend);
  if (!declared || !app || gridSynth) return;
  const counts = countCells(run.grid.codes);
  for (const [key, quantity] of Object.entries(declared)) {
    if (!quantity || quantity <= 8 || (counts.get(key) ?? 0) >= 0.1 * quantity) continue;
    const free = [...counts].filter(
      ([code, count]) => !(code in declared) && count >= 0.5 * quantity && count <= 1.6 * quantity,
    );
    if (!free.length) continue;
    const off = ([, count]: [string, number]) => Math.abs(count - quantity);
    const [code] = free.reduce((best, other) => (off(other) < off(best) ? other : best));
    renameKey(run, key, code);
  }
}
