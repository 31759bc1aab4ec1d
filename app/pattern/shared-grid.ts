import * as v from 'valibot';
import { maybe } from '../shell/lenient.ts';
import { getCellSize } from './cell-size.ts';
import { readHex } from './colour.ts';
import { countBead } from './counts.ts';
import type { Bead, ColorMap, PixelData } from './types.ts';

/** Of any pattern that comes from outside. */
export const MOST_CELLS = 1_000_000;

const text = maybe(v.string());
const Side = v.pipe(v.unknown(), v.transform(Number), v.transform(Math.trunc), v.minValue(1));

/** A pattern as exchanged with the community library. */
export const GridData = v.object({
  w: Side,
  h: Side,
  colorMap: v.record(v.string(), v.object({ hex: text, name: text, count: v.fallback(v.number(), 0) })),
  /** Rows of colour texts, empty for no bead. Strangers fill them: other values count as no bead. */
  pixelGrid: v.custom<unknown[][]>(Array.isArray),
});
export type GridData = v.InferOutput<typeof GridData>;

/** The pattern of a shared grid; null when parts of it are missing. */
export function patternOfGrid(shared: unknown): PixelData | null {
  const grid = v.safeParse(GridData, shared);
  if (!grid.success || grid.output.w * grid.output.h > MOST_CELLS) return null;
  const { w: cols, h: rows, pixelGrid } = grid.output;
  const named = new Map(Object.entries(grid.output.colorMap));
  const colorMap: ColorMap = new Map();
  for (const [key, { hex, name }] of named) {
    const colour = readHex(hex);
    if (colour) colorMap.set(colour, { name: name || key, hex: colour, count: 0 });
  }
  const pixelColors = Array.from({ length: rows }, (_, gy) =>
    Array.from({ length: cols }, (_, gx): Bead | null => {
      const text = pixelGrid[gy]?.[gx];
      if (typeof text !== 'string') return null;
      const colour = named.get(text);
      const hex = readHex(colour?.hex || text);
      if (!hex) return null;
      const bead = { name: colour?.name || text, hex };
      countBead(colorMap, bead);
      return bead;
    }),
  );
  return { pixelColors, colorMap, cols, rows, cellSize: getCellSize(Math.max(cols, rows)) };
}

/** A pattern as the library takes it. */
export function gridOfPattern({ pixelColors, cols: w, rows: h }: PixelData): GridData {
  const colorMap: GridData['colorMap'] = {};
  const pixelGrid = Array.from({ length: h }, (_, gy) =>
    Array.from({ length: w }, (_, gx) => {
      const bead = pixelColors[gy]?.[gx];
      if (!bead) return '';
      colorMap[bead.hex] ??= { hex: bead.hex, name: bead.name || bead.hex, count: 0 };
      colorMap[bead.hex].count++;
      return bead.hex;
    }),
  );
  return { w, h, colorMap, pixelGrid };
}
