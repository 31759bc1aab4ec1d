import type { CellPatch } from '../../lane/image/types.ts';

/** In the order of the numbers that the trainers know them by. */
const KINDS = ['code', 'empty', 'digit', 'off-lattice', 'letter', 'inkless'] as const;

export interface CellLabel {
  kind: (typeof KINDS)[number];
  letter?: number;
  number?: number;
  /** The number is printed with two digits. */
  twoDigits?: boolean;
  /** How well a person could read it; 1 and more is well. */
  clear?: number;
}

/** A label's bytes: kind, letter, number, two digits, clearness in hundredths, three spare ones. */
const LABEL = 8;

/** One training example: its label, then its pixels. */
export function cellRecord(patch: CellPatch, label: CellLabel): Uint8Array {
  const record = new Uint8Array(LABEL + patch.length);
  record.set([
    KINDS.indexOf(label.kind),
    label.letter ?? 0,
    label.number ?? 0,
    Number(label.twoDigits ?? false),
    Math.min(255, Math.round(100 * (label.clear ?? 1))),
  ]);
  record.set(patch, LABEL);
  return record;
}
