import { colorConsensus } from '../../cells/consensus.ts';
import { countCells } from '../../cells/correct/declared.ts';
import { beadName, codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { legendFromGrid } from '../../legend/from-grid.ts';
import { contradicts } from '../../legend/route/routed.ts';
import { vividColours } from '../../legend/route/vivid-colours.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';
import { declaredKey } from './declared-key.ts';

/** So many beads make a code of the grid one of the key. */
const MANY = 20;

/** Where so many codes have the very colour of their bead, they were read right, however many there are. */
const BORNE_OUT = 0.8;
const SAME_COLOUR = 40;

/** A chart without a legible key gets one of its grid's counts, its codes first grouped by colour when they are a mess. */
export function gridLegend(ctx: EngineContext, run: RecognitionRun): void {
  const { legend } = run;
  if (Object.keys(legend.declared ?? {}).length === 0) countGrid(ctx, run);
  // Readers differ in what they tell; later stages rely on these two.
  if (legend.source && typeof legend.source === 'object') {
    legend.source.nc ??= Object.keys(legend.declared ?? {}).length;
    legend.source.items ??= '';
  }
}

function countGrid(ctx: EngineContext, run: RecognitionRun): void {
  const { grid, legend, picture } = run;
  const consensus = haveBeadColours(grid) ? null : colorConsensus(ctx, grid.codes, grid.cells);
  if (consensus) run.reports.consensus = consensus;
  const counted = legendFromGrid(picture, grid.loc, grid.codes, grid.rows);
  if (!counted) return;
  const codes = Object.keys(counted);
  replaceLegend(run, counted, { nc: codes.length, items: 'grid-synth', gridSynth: true });
  legend.unverified = new Set(codes);
}

function haveBeadColours({ codes, colours }: RunGrid): boolean {
  const beads = [...codes.keys()].filter((i) => codes[i]);
  const isBorneOut = (i: number) => {
    const bead = MARD.get(beadName(codeKey(codes[i] as string)));
    return bead !== undefined && colourDistance(colours[i], bead) <= SAME_COLOUR;
  };
  return beads.filter(isBorneOut).length >= BORNE_OUT * beads.length;
}

/**
 * Where a specialist read the cells, the grid's own codes are the key: those of many beads, and of the legend's others
 * those that have some beads of their colour.
 */
export function countRouted({ setting }: EngineContext, run: RecognitionRun): void {
  const { grid, legend, picture } = run;
  const key = declaredKey(run);
  const isPrintedChips = typeof legend.source === 'object' && legend.source?.route === 'bottom-strip';
  if (!grid.routed2 || !key || isPrintedChips || !setting('ROUTED_GRIDSYNTH')) return;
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
