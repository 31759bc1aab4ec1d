/*
 * Gathers lattice, key and evidence into the answer for a run that only prepares, and does nothing
 * for other runs or without a chosen lattice. It therefore has to run after the key is settled and
 * the lattice chosen. The helpers judge how well the rulers bear out the lattice, where the legend
 * came from and which colour to show for each code.
 */
import { codeKey } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { rulerGeometryAgrees } from '../../rulers/side-labels.ts';
import type { AuditPair, LegendAudit } from '../legend/types.ts';
import { LANE_VERSION, type LanePrepareResult } from '../result.ts';
import { type LatticeChoice, type PhoneRun, restsOnSeededRulers } from '../state.ts';

/** Answers lattice and key to a phone that reads the cells itself. */
export function prepareResult(ctx: EngineContext, run: PhoneRun): void {
  const { choice, key, notes, title, picture } = run;
  if (!run.options.prepareOnly || !choice) return;
  const swatches = swatchesOf(run);
  // Every code of the key appears in the legend, with null where no quantity is declared.
  // Unverified codes pass through a set because two spellings of one code can enter the list
  // twice.
  run.answer = {
    ok: true,
    prepareOnly: true,
    cols: choice.cols,
    rows: choice.rows,
    partialGeometryVerified: isVerified(run, choice),
    originX: choice.originX,
    originY: choice.originY,
    pitchX: choice.pitchX,
    pitchY: choice.pitchY,
    legend: Object.fromEntries([...key.codes].map((code) => [code, key.declared.get(code) ?? null])),
    blockOf: Object.fromEntries(key.colours),
    ...(swatches.size > 0 && { swatches: Object.fromEntries(swatches) }),
    ...(key.unverified.length > 0 && { legendUnverified: [...new Set(key.unverified)] }),
    ...(notes.legendAttempts && { legendAttempts: notes.legendAttempts }),
    legendSrc: isAudit(run) ? 'audit' : 'selfread',
    legendRaw: {
      audit: quantitiesOf(run.audit),
      selfread: isAudit(run) ? null : quantitiesOf(run.legend),
    },
    legendQtyOcr: [...key.declared.keys()],
    declaredSum: key.sum,
    ...(notes.gapVerified?.length && { legendGapVerified: notes.gapVerified }),
    ...(title && title.total > 0 && { titleTotal: title.total }),
    ...(key.isSuspect && { legendQtySuspect: true }),
    ...titleText(ctx),
    legendProfile: notes.legendProfile,
    ...(notes.selfRead && { legendSelfDbg: notes.selfRead }),
    ...(notes.headerProbe && { headerProbeDbg: notes.headerProbe }),
    selector: run.selector,
    geometry: evidenceOf(run, choice),
    lines: run.linesReport,
    route: 'vozazo',
    laneVer: LANE_VERSION,
    imageW: picture.w,
    imageH: picture.h,
    ...(picture.scale !== undefined && { scale: picture.scale }),
    ms: ctx.host.now() - run.t0,
  };
}

/** The chip rescue adds codes to the first reader's legend, which it stays. */
const isAudit = ({ audit, legend }: PhoneRun): boolean => legend === audit;

/**
 * Keeps the names as the legend wrote them, unlike the answer's own legend, which uses the key's
 * codes.
 */
const quantitiesOf = (legend: LegendAudit | null): Record<string, number | null> | null =>
  legend && Object.fromEntries(Object.entries(legend.pairs).map(([code, { qty }]) => [code, qty]));

function titleText({ host }: EngineContext): Pick<LanePrepareResult, 'titleTxt'> {
  const text = host.globals.__TITLE_TXT;
  return typeof text === 'string' && text ? { titleTxt: text } : {};
}

function isVerified(run: PhoneRun, choice: LatticeChoice): boolean {
  const { rulers, checks } = run;
  const [top, bottom, left, right] = checks;
  // The weaker axis decides: coverages of 0.95 and 0.85 are not enough, and missing rulers count
  // as 0.
  const isReadWell = Math.min(rulers?.coverageX ?? 0, rulers?.coverageY ?? 0) >= 0.9;
  // Seeded rulers need a confirmed side on both axes; top and bottom alone say nothing about the
  // columns.
  const isConfirmed = restsOnSeededRulers(run) && (top || bottom) && (left || right);
  // Corrections since may have moved the lattice away from its rulers.
  return (isReadWell || isConfirmed) && rulerGeometryAgrees(rulers, choice, checks);
}

function evidenceOf(run: PhoneRun, { tag, ring }: LatticeChoice): LanePrepareResult['geometry'] {
  // Ruler evidence is reported only where the lattice rests on seeded rulers.
  if (!restsOnSeededRulers(run)) return { tag, ring };
  return {
    tag,
    ring,
    source: 'line_seeded_numeric_rulers',
    rulerEdges: run.checks.filter(Boolean).length,
    weakRulerReadsSkipped: run.rulers?.savedWeak ?? 0,
    opposingRulerReadsSkipped: run.rulers?.savedOpposing ?? 0,
    rulerProfile: run.notes.rulerProfile,
  };
}

function swatchesOf({ key, legend }: PhoneRun): Map<string, Rgb> {
  const swatches = new Map<string, Rgb>();
  const add = (code: string, colour: Rgb | null) => {
    // The first colour given for a code stays, so the order of the two loops below matters.
    if (!colour || swatches.has(code)) return;
    // Rounds into a new array, which leaves the key's own colour unchanged.
    swatches.set(code, [Math.round(colour[0]), Math.round(colour[1]), Math.round(colour[2])]);
  };
  for (const [code, colour] of key.colours) add(code, colour);
  // Only fills codes that the key has no colour for, after bringing the legend's names into
  // codeKey's form.
  for (const [code, pair] of Object.entries(legend?.pairs ?? {})) add(codeKey(code), measuredColour(pair));
  return swatches;
}

/**
 * Takes sw before swA, the reverse of the order in which keyOf picks the key's colours.
 */
const measuredColour = ({ swM, sw, swA }: AuditPair): Rgb | null => swM ?? sw ?? swA ?? null;
