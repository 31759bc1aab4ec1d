import { colorConsensus } from '../../cells/consensus.ts';
import type { EngineContext } from '../../core/context.ts';
import { legendFromGrid } from '../../legend/from-grid.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';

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
  const consensus = colorConsensus(ctx, grid.codes, grid.cells);
  if (consensus) run.reports.consensus = consensus;
  const counted = legendFromGrid(picture, grid.loc, grid.codes, grid.rows);
  if (!counted) return;
  const codes = Object.keys(counted);
  replaceLegend(run, counted, { nc: codes.length, items: 'grid-synth', gridSynth: true });
  legend.unverified = new Set(codes);
}
