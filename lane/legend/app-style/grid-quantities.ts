import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { codeColours } from '../scan/grid-colours.ts';

/** What was read on one block. */
export interface ReadBlock {
  code: string | null;
  quantity: number | null;
  colour: Rgb;
}

const MIN_CELLS = 8;
const SAME = 72;
/** A declared code counts as the nearest one when no other is nearer by more than this. */
const TIE = 10;

const apart = (one: Rgb, other: Rgb): number =>
  one.reduce((sum, channel, i) => sum + Math.abs(channel - other[i]), 0);

/**
 * Names blocks by the grid's colours, and counts their beads there: on wide blocks both are surer than print. Answers
 * the key and which of its quantities were counted.
 */
export function countInGrid(
  blocks: readonly ReadBlock[],
  read: Readonly<Record<string, number>>,
  image: PixelImage,
  loc: GridGeometry,
  codes: CellCodes,
): { legend: Record<string, number>; blockOf: Record<string, Rgb>; counted: string[] } {
  const counts = countCells(codes);
  const beads = [...codeColours(image, loc, codes, loc.rows)].filter(
    ([, { cells, colour }]) => cells >= MIN_CELLS && !isNearWhite(colour),
  );
  const declared = new Set(blocks.flatMap(({ code }) => (code && counts.has(code) ? [code] : [])));
  const legend = Object.fromEntries(Object.entries(read).filter(([code]) => declared.has(code)));
  const blockOf: Record<string, Rgb> = {};
  const counted: string[] = [];
  const count = (code: string, colour: Rgb) => {
    legend[code] = counts.get(code) ?? 0;
    blockOf[code] = colour;
    counted.push(code);
  };

  const named = blocks
    .flatMap(({ colour }) => {
      const near = beads
        .map(([code, bead]) => ({ code, distance: apart(bead.colour, colour), colour }))
        .sort((a, b) => a.distance - b.distance);
      const [nearest] = near;
      if (!nearest || nearest.distance > SAME) return [];
      const tied = near.filter(({ distance }) => distance <= nearest.distance + TIE);
      const isFrequent = ({ code }: { code: string }) =>
        (counts.get(code) ?? 0) >= 3 * (counts.get(nearest.code) ?? 0);
      return tied.find(({ code }) => declared.has(code)) ?? tied.find(isFrequent) ?? nearest;
    })
    .sort((a, b) => a.distance - b.distance);
  for (const { code, colour } of named) if (!counted.includes(code)) count(code, colour);
  for (const { code, colour } of blocks)
    if (code && declared.has(code) && !(code in legend)) count(code, colour);
  return { legend, blockOf, counted };
}
