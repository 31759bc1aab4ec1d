import { countCells } from '../../cells/cell-codes.ts';
import { agreeByColour } from '../../cells/consensus.ts';
import { readMargin } from '../../cells/logits.ts';
import { codeKey } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { legendFromGrid } from '../../legend/from-grid.ts';
import { marksOf } from '../../legend/legend.ts';
import { contradicts } from '../../legend/route/routed.ts';
import { vividColours } from '../../legend/route/vivid-colours.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';
import { declaredKey } from './declared-key.ts';

/** So many beads make a code of the grid one of the key. */
const MANY = 20;

/** So many codes that lead the next best by so much were read right, however many different ones there are. */
const LEGIBLE = 0.8;
const SURE = 2;

/** A chart without a legible key gets one of its grid's counts, its codes first grouped by colour when they are a mess. */
export function gridLegend(ctx: EngineContext, run: RecognitionRun): void {
  const { legend } = run;
  if (Object.keys(legend.declared ?? {}).length === 0) countGrid(ctx, run);
  // Readers differ in what they tell; later stages rely on these two.
  const marks = marksOf(legend);
  marks.nc ??= Object.keys(legend.declared ?? {}).length;
  marks.items ??= '';
}

function countGrid(ctx: EngineContext, run: RecognitionRun): void {
  const { grid, legend, picture } = run;
  const consensus = isLegible(grid) ? null : agreeByColour(ctx, grid.codes, grid.cells);
  if (consensus) run.reports.consensus = consensus;
  const counted = legendFromGrid(picture, grid.loc, grid.codes, grid.rows);
  if (!counted) return;
  const codes = Object.keys(counted);
  replaceLegend(run, counted, { nc: codes.length, items: 'grid-synth', gridSynth: true });
  legend.unverified = new Set(codes);
}

function isLegible({ codes, logits }: RunGrid): boolean {
  const beads = [...codes.keys()].filter((i) => codes[i]);
  return (
    logits !== null && beads.filter((i) => readMargin(logits, i) >= SURE).length >= LEGIBLE * beads.length
  );
}

/**
 * Where a specialist read the cells, the grid's own codes are the key: those of many beads, and of the legend's others
 * those that have some beads of their colour.
 */
export function countRouted({ setting }: EngineContext, run: RecognitionRun): void {
  const { grid, legend, picture } = run;
  const key = declaredKey(run);
  const isPrintedChips = marksOf(legend).route === 'bottom-strip';
  if (!grid.bySpecialist || !key || isPrintedChips || !setting('ROUTED_GRIDSYNTH')) return;
  const counts = countCells(grid.codes);
  const counted = Object.fromEntries([...counts].filter(([, count]) => count >= MANY));
  if (Object.keys(counted).length < 3) return;
  const rare = new Set(
    Object.keys(key)
      .map(codeKey)
      .filter((code) => !(code in counted) && (counts.get(code) ?? 0) >= 3),
  );
  const colours = setting('LEG_ROUTED_UCOLOR')
    ? vividColours(picture, grid.loc, grid.codes, rare)
    : new Map<string, Rgb>();
  for (const code of setting('LEG_ROUTED_UNION') ? rare : []) {
    if (!contradicts(colours.get(code), code)) counted[code] = counts.get(code) ?? 0;
  }
  const codes = Object.keys(counted);
  replaceLegend(run, counted, { nc: codes.length, items: 'grid-synth', gridSynth: true, routedSynth: true });
  legend.unverified = new Set(codes);
  legend.printed.clear();
}
