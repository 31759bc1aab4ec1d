import { bucketsOf } from '../../cells/buckets.ts';
import type { CellCodes } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { gateDistance } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';

/** More beads than this, or than one in a hundred, weren't all misread. */
const MOST = 25;
const MOST_SHARE = 0.01;

/**
 * The cells that a code read on a chip must have, although the grid shows hardly any: its own one or two, or those that
 * have the chip's colour and not that of the code read in them. None when other beads have the chip's colour.
 */
export function cellsOfChip(
  { setting }: EngineContext,
  { code, body }: { code: string; body: Rgb },
  codes: CellCodes,
  colours: readonly Rgb[],
): number[] {
  const buckets = bucketsOf(codes, colours);
  const anchors = [...buckets.values()].filter(({ cells }) => cells.length >= 3);
  const isTwin = anchors.some(
    (other) => other.code !== code && gateDistance(other.colour, body) <= setting('BSTRIP_RESCUE_TWIN'),
  );
  if (isTwin) return [];
  const fromChip = (cell: number) => gateDistance(colours[cell], body);
  const reach = setting('BSTRIP_RESCUE_DE');
  const own = buckets.get(code)?.cells ?? [];
  if (own.length) return own.length <= 2 && own.every((cell) => fromChip(cell) <= reach) ? [...own] : [];

  const anchorOf = new Map(anchors.map((anchor) => [anchor.code, anchor.colour]));
  const misread = [...codes.keys()].filter((cell) => {
    const read = codes[cell];
    if (!read || fromChip(cell) > reach) return false;
    const anchor = anchorOf.get(codeKey(read));
    return !anchor || gateDistance(colours[cell], anchor) >= fromChip(cell) + setting('BSTRIP_RESCUE_MG');
  });
  const beads = codes.filter(Boolean).length;
  return misread.length >= 2 && misread.length <= Math.max(MOST, Math.ceil(MOST_SHARE * beads))
    ? misread
    : [];
}
