import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { renameMisreadCells } from '../../corrections/misread-keys.ts';
import { quantitiesOf } from '../../corrections/quantities.ts';
import { fillAnchors } from '../../legend/anchors.ts';
import { type Legend, marksOf } from '../../legend/legend.ts';
import type { RecognitionRun } from '../state.ts';

/** The key that the chart itself declares; null when there is none, or its quantities are the grid's own. */
export const declaredKey = ({ legend }: RecognitionRun): Legend | null =>
  marksOf(legend).gridSynth ? null : legend.declared;

/** A specialist's scores and readings aren't the base model's, which the corrections by print are set on. */
export const isForSpecialist = ({ setting }: EngineContext, { grid }: RecognitionRun): boolean =>
  grid.bySpecialist && setting('CDEC_SKIP_ROUTED');

/** What the stage that reads a chart's colour bars tells of them; nothing when there are none. */
export const colourBars = ({ reports }: RecognitionRun): { endorsed?: ReadonlySet<string> } | undefined =>
  reports['strip-embed'];

/** Lets a correction change the key; quantities that come out differently don't count as printed any more. */
export function changingQuantities<Report>({ legend }: RecognitionRun, correct: () => Report): Report {
  const before = { ...legend.declared };
  const report = correct();
  for (const key of Object.keys(before)) {
    if (legend.declared?.[key] !== before[key]) legend.printed.delete(codeKey(key));
  }
  return report;
}

/** Codes of which the grid shows exactly as many beads as are printed in the key: nobody misreads both alike. */
export function borneOutCodes({ grid, legend: { declared, printed } }: RecognitionRun): Set<string> {
  const counts = countCells(grid.codes);
  return new Set([...printed].filter((code) => declared?.[code] === counts.get(code)));
}

/** From here on it is known what the chart itself declares, whatever corrections make of it. */
export function noteDeclared(_: EngineContext, run: RecognitionRun): void {
  const { grid, legend } = run;
  const { declared, blockOf, scan } = legend;
  if (!declared) return;
  if (declaredKey(run)) renameMisreadCells(grid.codes, declared, grid.colours);
  legend.read ??= quantitiesOf(declared);
  legend.trust = scan?.trust ?? matchingBlocks(blockOf ?? {});
  if (blockOf && !colourBars(run)) fillAnchors(declared, blockOf, grid.codes, grid.loc.cols * grid.rows);
}

const SAME_COLOUR = 15;

function matchingBlocks(blockOf: Readonly<Record<string, Rgb>>): number | null {
  const known = Object.entries(blockOf).filter(([code]) => MARD.has(code));
  const matching = known.filter(
    ([code, colour]) => colourDistance(colour, MARD.get(code) as Rgb) <= SAME_COLOUR,
  );
  return known.length ? matching.length / known.length : null;
}
