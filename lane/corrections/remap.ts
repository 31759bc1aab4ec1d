import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { gateDistance } from '../colour/gate-distance.ts';
import { hexToRgb, type Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { sum } from '../math/numeric.ts';
import { PALETTES } from '../palettes.ts';
import { looksRatherLike } from './anchors.ts';
import { quantitiesOf } from './quantities.ts';

/** With more beads outside the key than this share, the key is what's wrong. */
const MAX_OUTSIDE = 0.15;
/** A code of so few cells that its colour is unknown may still be a misread letter. */
const FEW = 8;

const COMMON_BEADS: ReadonlyMap<string, Rgb> = new Map(
  PALETTES.mard.flatMap(({ name, hex }) => (/^[A-H]\d{1,2}$/.test(name) ? [[name, hexToRgb(hex)]] : [])),
);

/** How alike two codes are printed: the first kind that fits a pair is theirs. */
const KINSHIPS: readonly ((from: string, to: string) => boolean)[] = [
  (from, to) => from[0] === to[0],
  (from, to) => from.slice(1) === to.slice(1),
  () => true,
];

/** Where cells of a code go: each to the first of its flows that isn't full. */
interface Flow {
  to: string;
  /** Cells in this flow and those before it. */
  acc: number;
}

export interface Remapped {
  moved: number;
  /** By the code that cells had. */
  map: Record<string, Flow[]>;
}

/**
 * Moves beads of codes that the chart's key doesn't have to declared ones that still lack cells: first to codes with
 * the same letter, then with the same number, then to any, and only where the colours allow it.
 */
export function remapToKey(
  { setting }: EngineContext,
  codes: CellCodes,
  legend: Legend,
  anchors: ReadonlyMap<string, Rgb>,
): Remapped {
  const quantities = quantitiesOf(legend);
  const counts = countCells(codes);
  const outside = [...counts].filter(([code]) => !quantities.has(code)).sort((a, b) => b[1] - a[1]);
  if (sum(outside.map(([, n]) => n)) > MAX_OUTSIDE * sum(counts.values())) return { moved: 0, map: {} };

  const room = new Map(
    [...quantities].map(([code, quantity]) => [code, Math.max(0, (quantity ?? 0) - (counts.get(code) ?? 0))]),
  );
  const flows = new Map<string, Flow[]>(outside.map(([code]) => [code, []]));
  for (const [kinship, isKin] of KINSHIPS.entries()) {
    const isCloser = (from: string, to: string) => KINSHIPS.slice(0, kinship).some((is) => is(from, to));
    for (const [from, count] of outside) {
      const planned = flows.get(from) as Flow[];
      let taken = planned.at(-1)?.acc ?? 0;
      const targets = [...room]
        .filter(([to, free]) => free > 0 && isKin(from, to) && !isCloser(from, to))
        .sort((a, b) => b[1] - a[1]);
      for (const [to, free] of targets) {
        if (taken === count) break;
        if (!coloursAllow(from, to, count, kinship)) continue;
        const cells = Math.min(count - taken, free);
        taken += cells;
        planned.push({ to, acc: taken });
        room.set(to, free - cells);
      }
    }
  }
  return follow(codes, flows);

  function coloursAllow(from: string, to: string, cells: number, kinship: number): boolean {
    if (setting('GATE_OFF')) return true;
    const source = anchors.get(from);
    const target = anchors.get(to) ?? COMMON_BEADS.get(to);
    if (!source || !target) return kinship === 0 || (!source && !!target && kinship === 1 && cells <= FEW);
    if (anchors.has(to)) return gateDistance(source, target) <= setting('GATE_D_GRID');
    // A declared code that no cell has may be the key's misreading, and the cells' code the right one.
    return gateDistance(source, target) <= setting('GATE_D_PAL') && looksRatherLike(source, to, from);
  }
}

function follow(codes: CellCodes, flows: ReadonlyMap<string, Flow[]>): Remapped {
  const seen = new Map<string, number>();
  let moved = 0;
  for (const [i, code] of codes.entries()) {
    const from = code && codeKey(code);
    if (!from) continue;
    const nth = (seen.get(from) ?? 0) + 1;
    seen.set(from, nth);
    const flow = flows.get(from)?.find(({ acc }) => acc >= nth);
    if (!flow) continue;
    codes[i] = flow.to;
    moved++;
  }
  return { moved, map: Object.fromEntries([...flows].filter(([, planned]) => planned.length)) };
}
