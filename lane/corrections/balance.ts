import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import type { Legend } from '../legend/legend.ts';
import { quantitiesOf } from './quantities.ts';
import type { ReadCells } from './redecode.ts';

export interface AlignedChart extends ReadCells {
  cells: readonly CellPatch[];
  legend: Legend;
  anchors: ReadonlyMap<string, Rgb>;
  /** Codes whose quantity was read off the chart and isn't to be corrected. */
  printed: ReadonlySet<string>;
}

/** What one alignment works on: numbers of cells follow every move, declared quantities stay. */
export interface Balance extends AlignedChart {
  declared: ReadonlyMap<string, number>;
  counts: Map<string, number>;
  /** Cells that a code lacks; below 0 it has too many. */
  lacks(code: string): number;
  put(cell: number, code: string | null): void;
}

export function balanceOf(chart: AlignedChart): Balance {
  const { codes, legend } = chart;
  const declared = new Map([...quantitiesOf(legend)].map(([code, quantity]) => [code, quantity ?? 0]));
  const counts = countCells(codes);
  const count = (code: string | null, change: number) => {
    if (code !== null) counts.set(codeKey(code), (counts.get(codeKey(code)) ?? 0) + change);
  };
  return {
    ...chart,
    declared,
    counts,
    lacks: (code) => (declared.get(code) ?? 0) - (counts.get(code) ?? 0),
    put(cell, code) {
      count(codes[cell], -1);
      count(code, 1);
      codes[cell] = code;
    },
  };
}

export const cellsOf = (codes: CellCodes, wanted: string): number[] =>
  [...codes.keys()].filter((i) => codes[i] !== null && codeKey(codes[i]) === wanted);
