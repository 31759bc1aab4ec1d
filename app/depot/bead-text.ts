import { beadsInGrams, type DepotBead, getBeadByCode } from './beads.ts';

export interface BeadAmount extends DepotBead {
  qty: number;
}

export interface ParsedBeadText {
  /** One entry a bead, in the order in which they are first named. */
  items: BeadAmount[];
  /** Codes that no brand has, and codes without an amount. */
  unmatched: string[];
}

/** A "G" before a digit begins the next code: "A1 200 G5 100". */
const TOKENS = /([A-Za-z]{1,3}\d+)|(各)|(\d+(?:\.\d+)?)(?:\s*([克g粒个颗]|G(?!\d)))?/g;

/** Reads beads and their amounts from a pasted text such as "A1 10g B9 20g" or "A1 B9 各10g". */
export function parseBeadText(text: string): ParsedBeadText {
  const amounts = new Map<DepotBead, number>();
  const unmatched: string[] = [];
  const waiting: string[] = [];
  let isForEach = false;

  const give = (code: string, amount: number, unit: string | undefined) => {
    const bead = getBeadByCode(code);
    if (!bead) {
      unmatched.push(code);
      return;
    }
    const beads = Math.round(/[克gG]/.test(unit ?? '') ? beadsInGrams(amount, bead) : amount);
    if (beads > 0) amounts.set(bead, (amounts.get(bead) ?? 0) + beads);
  };

  for (const [, code, forEach, amount, unit] of text.matchAll(TOKENS)) {
    if (code) waiting.push(code);
    else if (forEach) isForEach = true;
    else if (waiting.length) {
      // An amount belongs to the code before it, after "各" to all codes that still wait.
      const receivers = isForEach ? waiting.splice(0) : waiting.splice(-1);
      for (const receiver of receivers) give(receiver, Number(amount), unit);
      isForEach = false;
    }
  }
  return {
    items: [...amounts].map(([bead, qty]) => ({ ...bead, qty })),
    unmatched: [...unmatched, ...waiting],
  };
}
