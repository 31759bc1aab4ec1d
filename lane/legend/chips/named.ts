import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { bodyColour, nearestBead, SAME_BEAD } from './body.ts';
import type { ChipStrip } from './find-strip.ts';

/** The nearest bead must lead the next one by so much to be told by colour alone. */
const CLEAR = 3;
/** A bead that the grid shows may lie so much further off than the nearest. */
const BORNE_OUT = 8;
const FEWEST = 4;
const WHOLE_STRIP = 0.6;

const chipColours = (image: PixelImage, { rows }: ChipStrip): { row: number; body: Rgb }[] =>
  rows.flatMap(({ by0, by1, chips }, row) =>
    chips.map(([x0, x1]) => ({ row, body: bodyColour(image, { x0, x1, y0: by0, y1: by1 }) })),
  );

/** The codes of the chips that have the colour of one bead and no other. */
export const clearlyNamed = (image: PixelImage, strip: ChipStrip): string[] =>
  chipColours(image, strip).flatMap(({ body }) => {
    const bead = nearestBead(body);
    return bead && bead.distance <= SAME_BEAD && bead.second - bead.distance >= CLEAR ? bead.code : [];
  });

/** How many chips a bead's colour names: whether a strip is a legend at all. */
export const countNamedChips = (
  image: PixelImage,
  strip: ChipStrip | null,
): { matched: number; total: number } => ({
  matched: strip ? clearlyNamed(image, strip).length : 0,
  total: strip?.chipCount ?? 0,
});

interface NamedChip {
  row: number;
  body: Rgb;
  code: string | null;
}

/**
 * The codes of chips by their colour, for print too small to read; `counts` decides between beads of nearly one colour.
 * No codes when too few chips could be named. The colours of all chips come with them.
 */
export function chipPaletteLegend(
  ctx: EngineContext,
  image: PixelImage,
  strip: ChipStrip,
  counts: ReadonlyMap<string, number>,
): { codes: string[] | null; bodies: Rgb[] } {
  const chips: NamedChip[] = chipColours(image, strip).map((chip) => ({
    ...chip,
    code: matchChip(chip.body, counts),
  }));
  const bodies = chips.map(({ body }) => body);
  const named = chips.filter(({ code }) => code);
  if (ctx.setting('CHIP_PAL_SHIFT')) named.push(...nameShifted(chips, counts));
  const codesOf = (some: readonly NamedChip[]) => some.flatMap(({ code }) => code ?? []);
  if (!ctx.setting('CHIP_PAL_ROWGATE')) {
    const isNamed = chips.length >= FEWEST && named.length >= WHOLE_STRIP * chips.length;
    return { codes: isNamed ? codesOf(named) : null, bodies };
  }
  const codes = strip.rows.flatMap((row, i) => {
    const own = codesOf(named.filter((chip) => chip.row === i));
    return own.length >= 2 && own.length >= ctx.setting('CHIP_PAL_ROWTH') * row.chips.length ? own : [];
  });
  return { codes: codes.length < FEWEST ? null : codes, bodies };
}

function matchChip(body: Rgb, counts: ReadonlyMap<string, number>): string | null {
  const near = [...MARD]
    .map(([code, bead]) => ({ code, distance: colourDistance(bead, body) }))
    .filter(({ distance }) => distance <= SAME_BEAD)
    .sort((a, b) => a.distance - b.distance);
  if (!near.length) return null;
  const [nearest, next] = near;
  const borneOut = near.find(
    ({ code, distance }) => counts.get(code) && distance - nearest.distance <= BORNE_OUT,
  );
  if (borneOut) return borneOut.code;
  return !next || next.distance - nearest.distance >= CLEAR ? nearest.code : null;
}

/** Names chips of a picture with a colour cast, once the chips named so far show which one. */
function nameShifted(chips: readonly NamedChip[], counts: ReadonlyMap<string, number>): NamedChip[] {
  const shifts = chips.flatMap(({ body, code }) => {
    const bead = code && MARD.get(code);
    return bead ? [body.map((value, channel) => value - bead[channel])] : [];
  });
  if (shifts.length < FEWEST) return [];
  const cast = [0, 1, 2].map((channel) => upperMedian(shifts.map((shift) => shift[channel])));
  const open = chips.filter(({ code }) => !code);
  for (const chip of open) {
    const [red, green, blue] = chip.body;
    chip.code = matchChip([red - cast[0], green - cast[1], blue - cast[2]], counts);
  }
  return open.filter(({ code }) => code);
}
