/*
 * Takes the chart's declared key as the measure for the grid's codes, after mending that key where
 * the grid speaks against it. Every stage asks declaredKey first, so a key counted from the grid
 * is never used to correct that same grid. Stages that change codes also leave a specialist's
 * reading alone if the setting says so. Quantities are refreshed only once the run holds a
 * redecode report, since until then the counts have no new codes to follow.
 */
import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { anchorColours } from '../../corrections/anchors.ts';
import { alignWithKey } from '../../corrections/count-align.ts';
import { mendByInk } from '../../corrections/ink-polarity.ts';
import { detectMisreadKeys } from '../../corrections/misread-keys.ts';
import { addMissedKeys } from '../../corrections/missed-keys.ts';
import { refreshQuantities } from '../../corrections/recount.ts';
import { redecodeWithinKey } from '../../corrections/redecode.ts';
import { remapToKey } from '../../corrections/remap.ts';
import { marksOf } from '../../legend/legend.ts';
import { sum } from '../../math/numeric.ts';
import { renameKey } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';
import { colourBars, declaredKey, isForSpecialist } from './declared-key.ts';

/** The codes first read in blocks that the legend's reader then gave another one. */
function rewrittenBlocks({ legend: { declared, scan } }: RecognitionRun): Set<string> {
  // The scan's items describe the legend object it returned. Once another object has taken its
  // place they no longer apply, which is why identity is compared and not content.
  const items = declared === scan?.legend ? (scan?.itemsArr ?? []) : [];
  return new Set(items.flatMap(({ ocr, remap }) => (remap ? [codeKey(ocr)] : [])));
}

/** From this share of blocks with a code on them on, an app's list shows all of its codes. */
const PRINTED_ON = 0.5;
/**
 * From this share of counted quantities on, little coverage by the key is no reason to stop: of 20
 * codes, 8 are enough.
 */
const COUNTED = 0.4;

/** The codes of an app's big blocks whose quantity wasn't read, but counted in the grid. */
function countedInBlocks({ legend }: RecognitionRun): string[] {
  const { big, gfill = [] } = marksOf(legend);
  return big ? gfill : [];
}

/** Mends the key where the grid shows that it was misread, then gives cells outside it one of its codes. */
export function decodeWithinKey(ctx: EngineContext, run: RecognitionRun) {
  const { grid, legend } = run;
  const key = declaredKey(run);
  if (!key || !grid.logits || isForSpecialist(ctx, run)) return null;
  const marks = marksOf(legend);
  // With colour bars the key is neither renamed nor extended; the cells may still be decoded
  // within it.
  const keyFix = colourBars(run)
    ? new Map<string, string>()
    : detectMisreadKeys(grid.codes, key, grid.colours);
  // Misread codes are renamed before missed ones are looked for, or a code could seem missing that
  // is there under a wrong name.
  for (const [misread, right] of keyFix) renameKey(run, misread, right);
  const isAppList = marks.app ?? false;
  const isWhole = isAppList && run.sessions.appQtyApp !== null && (marks.cib ?? 0) > PRINTED_ON;
  const added = colourBars(run)
    ? []
    : addMissedKeys(ctx, grid, key, { rewritten: rewrittenBlocks(run), isAppList, isWhole });
  for (const code of added) legend.unverified.add(code);

  const isNew = new Set(added);
  // Added codes weigh nothing here, as the chart didn't declare their quantities: A1 with 60 and
  // an added B2 with 30 cover 60 of 100 beads, not 90.
  const declared = sum(Object.keys(key).map((code) => (isNew.has(code) ? 0 : key[code])));
  const beads = sum(countCells(grid.codes).values());
  // Quantities of big blocks are often counted, so that few say what the chart itself declares.
  const isBig = countedInBlocks(run).length >= COUNTED * (marks.nc || Object.keys(key).length);
  // Too little of the grid is declared to press cells into the key. Renamed and added codes stay
  // in it even so, though null reports nothing.
  if (declared < ctx.setting('CD_REALCOV_MIN') * beads && !isBig) return null;
  const redecoded = redecodeWithinKey(ctx, grid, key);
  return (
    redecoded && {
      ...redecoded,
      overlap: Math.round(redecoded.overlap * 1000) / 1000,
      ...(keyFix.size && { keyFix: Object.fromEntries(keyFix) }),
      ...(added.length && { added }),
    }
  );
}

export function remap(ctx: EngineContext, run: RecognitionRun) {
  const { codes, colours } = run.grid;
  const key = declaredKey(run);
  if (!key || isForSpecialist(ctx, run)) return null;
  // The anchors come from the codes as they are before any of them is remapped.
  const remapped = remapToKey(ctx, codes, key, anchorColours(codes, colours));
  return remapped.moved ? remapped : null;
}

export function refresh(_: EngineContext, run: RecognitionRun): void {
  const { grid, legend, reports } = run;
  const key = declaredKey(run);
  if (!key || !reports.redecode) return;
  const weighed = legend.scan?.itemsArr?.filter(({ qarb }) => qarb).map(({ ocr }) => codeKey(ocr));
  const counted = new Set([...legend.unverified, ...(weighed ?? []), ...countedInBlocks(run)]);
  // Only quantities that are unverified, weighed or counted in blocks may follow the grid; a
  // trusted code keeps its own even if it is among those.
  refreshQuantities(key, grid.codes, (code) => counted.has(code) && !legend.trusted.has(code));
}

export function matchInk(ctx: EngineContext, run: RecognitionRun) {
  const key = declaredKey(run);
  if (!key || run.route || isForSpecialist(ctx, run)) return null;
  const fixed = mendByInk(ctx, run.grid.codes, run.grid.cells, key);
  return fixed.changed ? fixed : null;
}

export async function alignCounts(ctx: EngineContext, run: RecognitionRun) {
  const { codes, colours } = run.grid;
  const legend = declaredKey(run);
  if (!legend || run.route || isForSpecialist(ctx, run)) return null;
  const anchors = anchorColours(codes, colours);
  const chart = { ...run.grid, legend, anchors, printed: run.legend.printed };
  const aligned = await alignWithKey(ctx, chart, run.sessions.cell);
  // The result groups its changes, so it is null only if each group is empty: a single changed
  // entry in one of them is enough for a report.
  return Object.values(aligned).some((changes) => Object.keys(changes).length) ? aligned : null;
}
