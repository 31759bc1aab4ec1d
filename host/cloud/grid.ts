import * as v from 'valibot';

/** The app's largest pattern has 240 cells a side; charts read by hand can be larger. */
const MOST_CELLS = 500;

const INCOMPLETE = '图纸数据不完整';
const Side = v.pipe(
  v.number(),
  v.integer(INCOMPLETE),
  v.minValue(1, INCOMPLETE),
  v.maxValue(MOST_CELLS, `图纸最大 ${MOST_CELLS}×${MOST_CELLS} 格`),
);
const Hex = v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i, INCOMPLETE));
const Colour = v.object({ hex: Hex, name: v.pipe(v.string(), v.maxLength(16, INCOMPLETE)) });
type Colour = v.InferOutput<typeof Colour>;

/**
 * A pattern as the library exchanges it: rows of colours, "" where no bead lies. How many beads a colour has is
 * counted here, whatever the sender says.
 */
export const GridData = v.pipe(
  v.object({
    w: Side,
    h: Side,
    colorMap: v.record(Hex, Colour),
    // Looked through below: a quarter of a million cells are too many to check one by one.
    pixelGrid: v.custom<string[][]>(Array.isArray),
  }),
  v.check(({ w, h, colorMap, pixelGrid }) => {
    const known = new Set<unknown>(['', ...Object.keys(colorMap)]);
    const isRow = (row: unknown) =>
      Array.isArray(row) && row.length === w && row.every((hex) => known.has(hex));
    return pixelGrid.length === h && pixelGrid.every(isRow) && pixelGrid.some((row) => row.some(Boolean));
  }, INCOMPLETE),
  v.transform((grid) => ({ ...grid, colorMap: countBeads(grid.pixelGrid, grid.colorMap) })),
);
export type GridData = v.InferOutput<typeof GridData>;

/** The colours that have beads, each with their number. */
export function countBeads(pixelGrid: string[][], colours: Record<string, Colour>) {
  const counts = new Map<string, number>();
  for (const row of pixelGrid) for (const hex of row) counts.set(hex, (counts.get(hex) ?? 0) + 1);
  const counted = Object.entries(colours).map(([key, colour]) => ({
    ...colour,
    key,
    count: counts.get(key) ?? 0,
  }));
  return Object.fromEntries(
    counted.filter(({ count }) => count > 0).map(({ key, ...colour }) => [key, colour]),
  );
}
