import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import { quantitiesOf } from '../../corrections/quantities.ts';
import { type Legend, marksOf } from '../../legend/legend.ts';
import { type Agreement, weighLegend } from '../../legend/route/agreement.ts';
import { gridFirstKey } from '../../legend/route/grid-first.ts';
import { vividColours } from '../../legend/route/vivid-colours.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';
import { colourBars } from './declared-key.ts';

/**
 * Decides which of the two defines the chart's key when legend and grid contradict each other: a legend of which much
 * was misread gives way to a grid that is sound in itself.
 */
export function decideRoute(ctx: EngineContext, run: RecognitionRun): void {
  const { setting } = ctx;
  const { declared, stats } = run.legend;
  if (!declared || !stats || colourBars(run) || setting('ROUTE_OFF')) return;
  const marks = marksOf(run.legend);
  const agreement = weighLegend(ctx, declared, stats.counts, marks.nc);
  run.undeclared = agreement.undeclared;
  if (isColourProof(ctx, run, agreement)) {
    run.route = 'trust-band';
    update(marks, { route: 'trust-band', gridSynth: true });
    return;
  }
  const contradicts = agreement.undeclared > 0.08 || (setting('DRIFT_GATE') && agreement.drift > 0.15);
  if (contradicts && agreement.isGridSound && !setting('NO_GF')) putGridFirst(ctx, run, declared, agreement);
}

/** Whether so many blocks have the very colour of their code that the reading needs no other proof. */
function isColourProof(
  { setting }: EngineContext,
  { legend }: RecognitionRun,
  { borneOut }: Agreement,
): boolean {
  const support = legend.scan?.supInfo;
  if (!setting('LEG_TRUST_BAND') || !support) return false;
  const { nTot, rate } = support;
  const low = setting('LEG_TRUST_CORLOB');
  return (
    nTot >= setting('LEG_TRUST_MIN') &&
    rate >= setting('LEG_TRUST_RATE') &&
    borneOut <= setting('LEG_TRUST_CORROB') &&
    (low <= 0 || borneOut < low || nTot >= setting('LEG_TRUST_NTOTHI'))
  );
}

function putGridFirst(ctx: EngineContext, run: RecognitionRun, read: Legend, { borneOut }: Agreement): void {
  const { setting } = ctx;
  const { legend, grid, picture } = run;
  const { stats, blockOf, scan } = legend;
  if (!stats) return;
  const vivid = scan?.nfRoute
    ? vividColours(picture, grid.loc, grid.codes, new Set(stats.rareCounts.keys()))
    : null;
  const counted = gridFirstKey(ctx, { read, blockOf, stats, vivid });
  if (!counted) return;
  const { key, unverified } = withPrinted(ctx, run, counted, read);
  run.route = 'grid-first';
  const { nc, items } = marksOf(legend);
  const marks = {
    nc: nc ?? stats.counts.size,
    items: items ?? '',
    route: 'grid-first',
    gridSynth: true,
    ocrLegend: read,
  };

  const most = setting('LEG_GSYN_BACK') * Object.keys(read).length;
  if (most > 0 && borneOut >= setting('LEG_GSYN_CORR') && Object.keys(key).length > most) {
    // All that was read is in the grid, and little of the grid was read: its many codes are misreadings of the few.
    replaceLegend(run, { ...read }, marks);
    return;
  }
  if (setting('LEG_BANDUNION')) addMissed(run, read, key, unverified);
  replaceLegend(run, key, marks);
  legend.unverified = unverified;
  for (const code of legend.printed) if (!(code in key) || unverified.has(code)) legend.printed.delete(code);
}

/** The grid's counts, but what was surely read in place of them, and other quantities where both are near each other. */
function withPrinted(
  { setting }: EngineContext,
  { legend, grid }: RecognitionRun,
  counted: Readonly<Record<string, number>>,
  read: Legend,
): { key: Legend; unverified: Set<string> } {
  const quantities = quantitiesOf(read);
  const key: Legend = Object.fromEntries([...quantities].filter(([code]) => legend.printed.has(code)));
  const unverified = new Set<string>();
  for (const [code, count] of Object.entries(counted)) {
    if (code in key) continue;
    const quantity = quantities.get(code) ?? null;
    if (!count && (quantity === null || !grid.markedPaper)) continue;
    const isNear =
      quantity !== null &&
      count > 0 &&
      quantity >= count * setting('WM_OCR_TRUST') &&
      (setting('OQH_OFF') || quantity <= count * setting('OCR_QTY_HI'));
    key[code] = isNear ? quantity : count;
    const isExact =
      isNear &&
      quantity >= count * setting('OCR_QTY_VER_LO') &&
      quantity <= count * setting('OCR_QTY_VER_HI');
    // What the reader itself doubted doesn't become sure by being near.
    if (!isNear || legend.unverified.has(code) || (setting('LEG_OCRN_VW') && !isExact)) unverified.add(code);
  }
  return { key, unverified };
}

/** Keeps codes of the legend that have a coloured block and at least one bead, or need only a few. */
function addMissed(
  { legend, grid }: RecognitionRun,
  read: Legend,
  key: Legend,
  unverified: Set<string>,
): void {
  const counts = countCells(grid.codes);
  for (const [name, quantity] of Object.entries(read)) {
    const code = codeKey(name);
    const block = legend.blockOf?.[name];
    if (code in key || quantity === null || !block || isNearWhite(block)) continue;
    if (!counts.has(code) && quantity > 8) continue;
    key[code] = quantity;
    unverified.add(code);
  }
}
