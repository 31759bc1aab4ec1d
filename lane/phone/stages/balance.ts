/*
 * Closes a reading by weighing the cells against the key's quantities and building the answer.
 * Balance first gives up charts with too many unread cells, then repairs impossible quantities,
 * and only then decides between the codes read and those given out by colour, since that choice
 * depends on the repaired key. The key and the cells are changed in place, and the answer is built
 * from what they hold at the end.
 */
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import { countEach } from '../../math/group.ts';
import type { Key } from '../key.ts';
import { RELEASED } from '../lattice/contest.ts';
import { decline } from '../progress.ts';
import { type ConservationReport, LANE_VERSION, type LaneFullResult } from '../result.ts';
import type { CellsRead, PhoneRun } from '../state.ts';
import { contradictsTitle } from './title.ts';

/** So many unread cells are named in the answer. */
const NAMED = 400;
const CORRECTIONS = 8;

/** Compares what was read with what the key declares, and answers the chart; null when too much of it is missing. */
export function balance(ctx: EngineContext, run: PhoneRun): void {
  const { cells, key, sessions } = run;
  // Leaves `run.answer` unset, so an attempt that ends here gives null.
  if (!cells) return;
  const total = cells.codes.length;
  const most = ctx.setting('VOZAZO_UNREAD_MAX');
  const missing = unreadCells(cells).length;
  if (missing > total * most)
    return void decline(ctx, run, `未识别超阈 ${missing}/${total}>${Math.trunc(100 * most)}%`);
  correctQuantities(key, cells);
  // Measured after the correction; a quantity with a digit too many would swamp the comparison.
  const misfit = difference(key, countsOf(cells));
  // Colours are given out so that they add up, which proves little where codes could be read.
  if (!sessions.cell && cells.byColour && cells.route === 'vozazo' && cells.byColour.diffSum < misfit) {
    const { codes, confs, blanks } = cells.byColour;
    // Codes, confidences and blanks change together, because a cell is unread only if it has no
    // code and isn't among the blanks.
    update(cells, { codes, confs, blanks, route: 'swmatch·择优' });
  }
  run.answer = resultOf(ctx, run, cells);
}

const unreadCells = ({ codes, blanks }: CellsRead): number[] =>
  [...codes.keys()].filter((i) => codes[i] === null && !blanks.has(i));

const countsOf = ({ codes }: CellsRead): Map<string, number> => countEach(codes);

/**
 * Goes through declared codes only: cells read as a code without a declared quantity add nothing.
 */
const difference = ({ declared }: Pick<Key, 'declared'>, counts: ReadonlyMap<string, number>): number =>
  [...declared].reduce((sum, [code, qty]) => sum + Math.abs((counts.get(code) ?? 0) - qty), 0);

/** When the key declares more beads than there are cells, some quantity was read with a digit too many in front. */
function correctQuantities(key: Key, cells: CellsRead): void {
  const { declared, unverified } = key;
  const counts = countsOf(cells);
  const countOf = (code: string) => counts.get(code) ?? 0;
  let sum = [...declared.values()].reduce((all, qty) => all + qty, 0);
  // Stops as soon as the quantities fit into the grid, even if some still differ from the cells.
  // The limit on rounds bounds the work.
  for (let round = 0; round < CORRECTIONS && sum > cells.codes.length; round++) {
    const [worst] = [...key.codes]
      .flatMap((code) => {
        // A code without a quantity counts as 0 and falls out here. Quantities of one digit do
        // too, as nothing would be left of them.
        const qty = declared.get(code) ?? 0;
        return qty >= 10 && qty > countOf(code) ? { code, qty, excess: qty - countOf(code) } : [];
      })
      .sort((a, b) => b.excess - a.excess);
    if (!worst) return;
    const { code, qty, excess } = worst;
    // Takes off the first digit, and with it any zeros that follow: 2150 becomes 150, 1005 becomes
    // 5.
    const shorter = Number(String(qty).slice(1));
    // The shorter number must be above zero and closer to the cells read. If the worst code fails
    // this, correction ends and the next worst isn't tried.
    if (shorter < 1 || Math.abs(countOf(code) - shorter) >= excess) return;
    declared.set(code, shorter);
    // Keeps the running sum in step: 2150 to 150 takes off 2000.
    sum -= qty - shorter;
    if (!unverified.includes(code)) unverified.push(code);
  }
}

function reportOf(
  { sum, declared }: Key,
  counts: ReadonlyMap<string, number>,
  filled: number,
  unread: number,
): ConservationReport {
  // Differences of zero don't suffice for `consistent`; there must be no unread cell either, as it
  // might belong to any code.
  const diffSum = difference({ declared }, counts);
  return {
    declaredSum: sum,
    readSum: filled,
    diffSum,
    perKey: Object.fromEntries(
      [...declared].map(([code, d]) => {
        const r = counts.get(code) ?? 0;
        return [code, { d, r, ok: d === r }];
      }),
    ),
    consistent: diffSum === 0 && unread === 0,
  };
}

function resultOf(ctx: EngineContext, run: PhoneRun, cells: CellsRead): LaneFullResult | null {
  const { choice, key, notes, picture, options } = run;
  if (!choice) return null;
  // Counted again, since balance may have put the codes given out by colour in place of those
  // read.
  const counts = countsOf(cells);
  const unread = unreadCells(cells);
  const filled = cells.codes.filter(Boolean).length;
  // Blank cells are what remains after the filled and unread ones. The list of unread cells is cut
  // at NAMED, but `unreadN` has their full number. A code without a declared quantity appears in
  // the legend with the number of its cells, and `legendQtyOcr` tells which ones had a quantity.
  return {
    ok: true,
    cols: choice.cols,
    rows: choice.rows,
    originX: choice.originX,
    originY: choice.originY,
    pitchX: choice.pitchX,
    pitchY: choice.pitchY,
    grid: cells.codes,
    filled,
    blankN: cells.codes.length - filled - unread.length,
    unread: unread.slice(0, NAMED),
    unreadN: unread.length,
    legend: Object.fromEntries(
      [...key.codes].map((code) => [code, key.declared.get(code) ?? counts.get(code) ?? 0]),
    ),
    blockOf: Object.fromEntries(key.colours),
    ...(key.unverified.length > 0 && { legendUnverified: key.unverified }),
    legendQtyOcr: [...key.declared.keys()],
    ...(notes.gapVerified?.length && { legendGapVerified: notes.gapVerified }),
    conservation: reportOf(key, counts, filled, unread.length),
    ...(cells.phoneColours && { colorRead: cells.phoneColours }),
    colorDiag: {
      bridge: Boolean(options.nativeColor),
      ...(cells.phoneColoursError && { err: cells.phoneColoursError }),
    },
    selector: run.selector,
    geometry: { tag: choice.tag, ring: choice.ring },
    lines: run.linesReport,
    route: cells.route,
    laneVer: LANE_VERSION,
    // Such a lattice was measured, but its edges don't read like a chart's, or the title names another size.
    lowConfidence: run.isSizeDoubted || choice.tag.includes(RELEASED) || contradictsTitle(run, choice),
    imageW: picture.w,
    imageH: picture.h,
    ...(picture.scale !== undefined && { scale: picture.scale }),
    ms: ctx.host.now() - run.t0,
    legendTrimmed: 0,
    edgeCleared: 0,
  };
}
