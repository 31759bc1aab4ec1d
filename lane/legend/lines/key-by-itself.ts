import type { PrintedKey } from '../../cells/key-beads.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { composeEntries } from './entries.ts';
import { readQuantity } from './entry.ts';
import type { KeyPrint } from './read-key.ts';
import { unnamedBlocks } from './unread-blocks.ts';
import { wordsOf } from './wording.ts';

/** Print that is read so surely says what it says without a grid to bear it out. */
const SURE = 0.9;
/** Fewer codes may stand anywhere on a page. */
const FEWEST_CODES = 3;
const NO_GRID = new Map<string, number>();

/** What a chart's key says where the grid can't help to read it, in the light that lies on the grid; null where there is none. */
export function keyByItself({ blocks, wordings, light }: KeyPrint): PrintedKey | null {
  const said = wordings.flatMap(({ text, sure }) => {
    const { code, quantity } = wordsOf(text);
    return code && sure >= SURE && MARD.has(code) ? [[code, quantity ?? 0] as const] : [];
  });
  const entries = composeEntries(wordings, blocks, new Map(said));
  if (entries.length < FEWEST_CODES) return null;
  const lit = ([red, green, blue]: Rgb): Rgb => [red * light[0], green * light[1], blue * light[2]];
  return {
    named: entries.map((entry) => ({
      code: entry.code,
      colour: entry.colour && lit(entry.colour),
      quantity: readQuantity(entry, NO_GRID),
    })),
    unnamed: unnamedBlocks(entries, blocks).map(({ colour }) => lit(colour)),
  };
}
