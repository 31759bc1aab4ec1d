import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import { luma601 } from '../image/luma.ts';
import type { CellPatch } from '../image/types.ts';
import type { Legend } from '../legend/legend.ts';
import { tally } from '../math/group.ts';
import { sum } from '../math/numeric.ts';
import { quantitiesOf } from './quantities.ts';

/** Light print is 1, dark print −1; 0 when a cell shows neither clearly. */
export type Polarity = -1 | 0 | 1;

/** How much lighter or darker than its bead print is, and how far a channel may still go the other way. */
const CONTRAST = 45;
const SLACK = 20;
/** Shadows and grid lines are dark, so that dark print takes more pixels to prove. */
const LIGHT_PIXELS = 30;
const DARK_PIXELS = 40;

const MIN_CELLS = 6;
const PURE = 0.95;

export interface Repolarised {
  changed: number;
  /** Cells by "A1→A2". */
  moved: Record<string, number>;
}

/**
 * Charts print a bead's code in light or dark ink, always the same for one bead. Moves cells whose ink contradicts
 * their code to a declared code of the same letter that has their ink and lacks cells.
 */
export function mendByInk(
  { setting }: EngineContext,
  codes: CellCodes,
  cells: readonly CellPatch[],
  legend: Legend,
): Repolarised {
  const moved: Record<string, number> = {};
  if (!setting('INK_FIX')) return { changed: 0, moved };
  const counts = countCells(codes);
  const quantities = quantitiesOf(legend);
  const lacks = (code: string) => (quantities.get(code) ?? 0) - (counts.get(code) ?? 0);
  const lacking = [...quantities.keys()].filter((code) => lacks(code) > 0).map((code) => code[0]);
  // Cells move from one code that lacks some to another, so that most charts need no look at their ink.
  const isConcerned = (letter: string) => lacking.indexOf(letter) !== lacking.lastIndexOf(letter);
  const inks = codes.map((code, i): Polarity => {
    const cell = code !== null && isConcerned(code[0]) && cells[i];
    return cell ? polarityOf(cell) : 0;
  });
  const profiles = profilesOf(codes, inks);

  for (const [i, code] of codes.entries()) {
    const from = code && codeKey(code);
    if (!from || !inks[i] || profiles.get(from) !== -inks[i] || lacks(from) <= 0) continue;
    const others = [...quantities.keys()].filter(
      (other) => other !== from && other[0] === from[0] && lacks(other) > 0,
    );
    const matching = others.filter((other) => profiles.get(other) === inks[i]);
    const unknown = others.filter((other) => !profiles.has(other));
    const to = matching.length
      ? matching.reduce((best, other) => (lacks(other) > lacks(best) ? other : best))
      : unknown.length === 1 && unknown[0];
    if (!to) continue;
    codes[i] = to;
    counts.set(from, (counts.get(from) ?? 0) - 1);
    counts.set(to, (counts.get(to) ?? 0) + 1);
    tally(moved, `${from}→${to}`);
  }
  return { changed: sum(Object.values(moved)), moved };
}

/** The ink that the cells of a code agree on; codes without such an agreement are left out. */
export function profilesOf(codes: CellCodes, inks: readonly Polarity[]): Map<string, Polarity> {
  const seen = new Map<string, { light: number; all: number }>();
  for (const [i, code] of codes.entries()) {
    if (code === null || !inks[i]) continue;
    const cells = seen.get(codeKey(code)) ?? { light: 0, all: 0 };
    seen.set(codeKey(code), cells);
    cells.all++;
    if (inks[i] > 0) cells.light++;
  }
  const profiles = new Map<string, Polarity>();
  for (const [code, { light, all }] of seen) {
    if (all < MIN_CELLS || Math.max(light, all - light) < PURE * all) continue;
    profiles.set(code, light * 2 > all ? 1 : -1);
  }
  return profiles;
}

export function polarityOf(cell: CellPatch): Polarity {
  const [red, green, blue] = groundOf(cell);
  const ground = luma601(red, green, blue);
  let light = 0;
  let dark = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const [r, g, b] = [cell[i], cell[i + 1], cell[i + 2]];
    const difference = luma601(r, g, b) - ground;
    if (difference > CONTRAST && r >= red - SLACK && g >= green - SLACK && b >= blue - SLACK) light++;
    else if (difference < -CONTRAST && r <= red + SLACK && g <= green + SLACK && b <= blue + SLACK) dark++;
  }
  if (light >= LIGHT_PIXELS) return 1;
  return dark >= DARK_PIXELS ? -1 : 0;
}

/** The most frequent colour, to 16 levels a channel. */
function groundOf(cell: CellPatch): [number, number, number] {
  const counts = new Uint16Array(4096);
  let ground = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const bin = ((cell[i] >> 4) << 8) | ((cell[i + 1] >> 4) << 4) | (cell[i + 2] >> 4);
    if (++counts[bin] > counts[ground]) ground = bin;
  }
  return [(ground >> 8) * 16 + 8, ((ground >> 4) & 15) * 16 + 8, (ground & 15) * 16 + 8];
}
