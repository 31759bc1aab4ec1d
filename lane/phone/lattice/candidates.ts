import type { GridGeometry } from '../../geometry/lattice.ts';
import type { TitleSpec } from '../../text/title.ts';
import type { PhoneRun } from '../state.ts';

/** A guess at the chart's lattice. */
export interface LatticeCandidate {
  /** Where it comes from; part of the answer. */
  tag: string;
  rows: number;
  cols: number;
  pitchX: number;
  pitchY: number;
  /** Half a pitch was merged into a whole one, so it may begin half a cell later. */
  mayShift: boolean;
  /** Where its first cell begins, if that was measured. */
  originX?: number;
  originY?: number;
}

type Counts = Pick<LatticeCandidate, 'rows' | 'cols'>;

const SMALLEST = 6;
const LARGEST = 240;

export const cellsOf = ({ rows, cols }: Counts): number => rows * cols;

/** Guesses in the order in which they come up, each once. */
export class Candidates {
  readonly list: LatticeCandidate[] = [];
  private readonly seen = new Set<string>();

  add(candidate: Omit<LatticeCandidate, 'mayShift'> & { mayShift?: boolean }): void {
    const [rows, cols] = [Math.round(candidate.rows), Math.round(candidate.cols)];
    const { pitchX, originX, originY } = candidate;
    const key = [
      rows,
      cols,
      pitchX.toFixed(1),
      Math.round(originX ?? -1e6),
      Math.round(originY ?? -1e6),
    ].join();
    if (Math.min(rows, cols) < SMALLEST || Math.max(rows, cols) > LARGEST || this.seen.has(key)) return;
    this.seen.add(key);
    this.list.push({ mayShift: false, ...candidate, rows, cols });
  }
}

/** A lattice found at half its pitch has about twice the declared counts. */
export const isHalfPitch = (loc: GridGeometry, { cols, rows }: TitleSpec): boolean =>
  cols !== null && rows !== null && Math.min(loc.cols / cols, loc.rows / rows) > 1.5;

/** What follows from the lattice found, the key's quantities and the title, without another look at the picture. */
export function deduced({ loc, key, title }: Pick<PhoneRun, 'loc' | 'key' | 'title'>): Candidates {
  const found = new Candidates();
  const { rows, cols, pitchX, pitchY } = loc;
  const pitches = { pitchX, pitchY };
  found.add({ tag: 'locate', rows, cols, ...pitches });
  // Before others with the same counts: what the title names goes first.
  if (title?.cols && title.rows) {
    const scale = isHalfPitch(loc, title) ? 2 : 1;
    const counts = { rows: title.rows, cols: title.cols };
    const titled = { pitchX: pitchX * scale, pitchY: pitchY * scale, mayShift: scale === 2 };
    found.add({ tag: '标题', ...counts, ...titled });
  }
  const forTotal = fitting(loc, key.sum);
  const [squarest] = [...forTotal].sort((a, b) => Math.abs(a.rows - a.cols) - Math.abs(b.rows - b.cols));
  for (const counts of forTotal.slice(0, 3)) {
    found.add({ tag: `总数${counts.rows}x${counts.cols}`, ...counts, ...pitches });
  }
  if (squarest) found.add({ tag: `总数方${squarest.rows}x${squarest.cols}`, ...squarest, ...pitches });
  for (const [more, wider] of [
    [-1, 0],
    [1, 0],
    [0, -1],
    [0, 1],
  ]) {
    found.add({ tag: '扰动', rows: rows + more, cols: cols + wider, ...pitches });
  }
  const repaired = key.sum > 0 && cellsOf(loc) > 1.5 * key.sum ? atDoublePitch(loc) : null;
  if (repaired) found.add({ ...repaired, mayShift: true });
  return found;
}

/** Counts with room for the declared beads and few more cells, the likeliest first. */
function fitting(loc: GridGeometry, total: number): Counts[] {
  if (total < 36 || total > 1.15 * cellsOf(loc)) return [];
  const aspect = (loc.cols * loc.pitchX) / (loc.rows * loc.pitchY);
  const found: (Counts & { misfit: number })[] = [];
  for (let rows = SMALLEST; rows <= 170; rows++) {
    const last = Math.min(170, Math.round(rows * aspect * 1.8));
    for (let cols = Math.max(SMALLEST, Math.round(rows * aspect * 0.55)); cols <= last; cols++) {
      const cells = rows * cols;
      if (cells < total || cells > 1.12 * total) continue;
      found.push({ rows, cols, misfit: cells - total + Math.abs(cols / rows - aspect) * total * 0.05 });
    }
  }
  return found.sort((a, b) => a.misfit - b.misfit).map(({ rows, cols }) => ({ rows, cols }));
}

/** A lattice with far more cells than beads may have been found at half its pitch, along one axis or both. */
function atDoublePitch({
  rows,
  cols,
  pitchX,
  pitchY,
}: GridGeometry): Omit<LatticeCandidate, 'mayShift'> | null {
  const isEven = { X: cols % 2 === 0, Y: rows % 2 === 0 };
  if (!isEven.X && !isEven.Y) return null;
  const tag = isEven.X && isEven.Y ? '倍修' : isEven.X ? '倍修X' : '倍修Y';
  const [x, y] = [isEven.X ? 2 : 1, isEven.Y ? 2 : 1];
  return { tag, rows: rows / y, cols: cols / x, pitchX: pitchX * x, pitchY: pitchY * y };
}
