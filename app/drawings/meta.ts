import * as v from 'valibot';
import type { CalligraphySheet, ConversionChoices, FilterPicture, Look } from '../canvas/state.ts';
import type { AnchorPos, BeadingProgress } from '../pattern/beading.ts';
import { readHex } from '../pattern/colour.ts';
import { countBead } from '../pattern/counts.ts';
import { MOST_CELLS } from '../pattern/shared-grid.ts';
import type { Bead, ColorMap, PixelData } from '../pattern/types.ts';
import { unreadCells } from '../pattern/unread.ts';
import { maybe } from '../shell/lenient.ts';

export type DrawingMode = 'perler' | 'fourcolor' | 'calligraphy';

/** What is saved beside a drawing's picture, so that its work can go on later. */
export interface DrawingMeta {
  mode?: DrawingMode | undefined;
  filter?: Look | null | undefined;
  calliState?: CalligraphySheet | undefined;
  /** The photo that a drawing was made of, as the address of a PNG. */
  photo?: string | undefined;
  /** The same in older drawings, whose lists of pixels take seconds to write and to read. */
  lastFilterData?: FilterPicture | undefined;
  fourColorColors?: string[] | null | undefined;
  fillColors?: string[] | undefined;
  pixelData?: PixelData | undefined;
  /** What the pattern was converted with. */
  conversion?: ConversionChoices | undefined;
  status?: 'draft' | undefined;

  /** Only drawings saved by the beading guide. */
  inBeading?: boolean | undefined;
  progress?: BeadingProgress | undefined;
  boardSize?: number | undefined;
  anchorPos?: AnchorPos | undefined;
}

const flags = v.fallback(v.record(v.string(), v.literal(1)), () => ({}));
const side = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(10_000));
const photoSide = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(4000));
const colours = v.array(v.pipe(v.string(), v.regex(/^#[\da-f]{6}$/i)));

/** Long lists are only looked through, not checked item by item: a four-colour picture has half a million. */
const longList = <Item>() => v.custom<Item[]>(Array.isArray);

const savedCell = (cell: unknown): Bead | null => {
  const { name, hex: text } = (cell ?? {}) as Partial<Bead>;
  const hex = readHex(text);
  if (!hex) return null;
  return { name: typeof name === 'string' ? name : hex, hex };
};

/** The colours in their saved order and under their saved names, but counted anew: a pattern is what lies in its cells. */
function countColours(cells: (Bead | null)[][], saved: Record<string, { name: string }>): ColorMap {
  const colours: ColorMap = new Map();
  for (const [key, { name }] of Object.entries(saved)) {
    const hex = readHex(key);
    if (hex) colours.set(hex, { name, hex, count: 0 });
  }
  for (const bead of cells.flat()) if (bead) countBead(colours, bead);
  return new Map([...colours].filter(([, { count }]) => count > 0));
}

/** Cells of a chart that nobody has read yet, and where they are seen. */
const underReview = v.object({
  unread: v.array(v.number()),
  chart: v.object({
    img: v.string(),
    firstX: v.number(),
    firstY: v.number(),
    cell: v.number(),
    places: v.pipe(v.array(v.number()), v.length(8)),
  }),
});

const pixelData = v.pipe(
  v.object({
    pixelColors: longList<unknown[] | null>(),
    colorMap: v.fallback(v.record(v.string(), v.object({ name: v.string() })), {}),
    gridW: side,
    gridH: side,
    cellSize: v.fallback(v.pipe(v.number(), v.minValue(1)), 14),
    blockSize: maybe(v.number()),
    underReview: maybe(underReview),
  }),
  v.check(({ gridW, gridH }) => gridW * gridH <= MOST_CELLS),
  v.transform(({ pixelColors, colorMap, gridW: cols, gridH: rows, ...saved }): PixelData => {
    const { cellSize, blockSize, underReview } = saved;
    const cells = Array.from({ length: rows }, (_, gy) =>
      Array.from({ length: cols }, (_, gx) => savedCell(pixelColors[gy]?.[gx])),
    );
    return {
      cols,
      rows,
      cellSize,
      pixelColors: cells,
      colorMap: countColours(cells, colorMap),
      ...(blockSize ? { blockSize } : {}),
      ...(underReview && {
        chart: underReview.chart,
        unread: new Set(underReview.unread),
        reviewedBlank: new Set<number>(),
      }),
    };
  }),
);

/** The places and the colours of those pixels that aren't transparent. */
const olderPhoto = v.pipe(
  v.object({
    w: photoSide,
    h: photoSide,
    validPositions: longList<[x: number, y: number]>(),
    allPixels: longList<[red: number, green: number, blue: number]>(),
  }),
  v.transform(({ w, h, validPositions, allPixels }): FilterPicture => {
    const data = new Uint8ClampedArray(w * h * 4);
    validPositions.forEach((place, pixel) => {
      const colour = allPixels[pixel];
      if (!Array.isArray(place) || !Array.isArray(colour)) return;
      const at = (place[1] * w + place[0]) * 4;
      [data[at], data[at + 1], data[at + 2]] = colour;
      data[at + 3] = 255;
    });
    return { width: w, height: h, data };
  }),
);

const blockSide = v.fallback(v.pipe(v.number(), v.integer(), v.minValue(0)), 0);

const progress: v.GenericSchema<unknown, BeadingProgress> = v.object({
  v: v.fallback(v.literal(1), 1),
  savedAt: v.fallback(v.number(), 0),
  colorDone: flags,
  markedCells: flags,
  timerSec: v.fallback(v.number(), 0),
  blockOn: v.fallback(v.boolean(), false),
  blockW: blockSide,
  blockH: blockSide,
  blockDir: v.fallback(v.picklist(['left', 'right']), 'left'),
  blockCurrent: v.fallback(v.number(), -1),
  blockDone: flags,
  mirrored: v.fallback(v.boolean(), false),
  showColorCode: v.fallback(v.boolean(), true),
  countMode: v.fallback(v.picklist([0, 1, 2]), 0),
});

/** A damaged part is left out, so that the rest of the drawing still opens; what is unknown stays for who knows it. */
const drawingMeta = v.looseObject({
  mode: maybe(v.picklist(['perler', 'fourcolor', 'calligraphy'])),
  filter: maybe(v.nullable(v.picklist(['fourcolor', 'fill', 'line', 'bw', 'original']))),
  calliState: maybe(
    v.object({
      text: v.string(),
      dir: v.picklist(['h', 'v']),
      ltr: v.picklist(['ltr', 'rtl']),
      font: v.string(),
    }),
  ),
  photo: maybe(v.pipe(v.string(), v.startsWith('data:image/png;'))),
  lastFilterData: maybe(olderPhoto),
  fourColorColors: maybe(v.nullable(colours)),
  fillColors: maybe(colours),
  pixelData: maybe(pixelData),
  conversion: maybe(v.object({ size: v.string(), brand: v.string(), palette: v.string() })),
  status: maybe(v.literal('draft')),
  inBeading: maybe(v.boolean()),
  progress: maybe(progress),
  boardSize: maybe(side),
  anchorPos: maybe(v.picklist(['tl', 'tc', 'tr', 'mid'])),
});

export function readPattern(saved: unknown): PixelData | null {
  const result = v.safeParse(pixelData, saved);
  return result.success ? result.output : null;
}

/** Null when this is no metadata at all. */
export function readMeta(saved: unknown): DrawingMeta | null {
  const result = v.safeParse(drawingMeta, saved);
  return result.success ? result.output : null;
}

/** Whether the drawing was made of a photo. Older ones kept it only with four colours, the oldest not even then. */
export const isOfPhoto = ({ mode, filter, photo }: DrawingMeta): boolean =>
  photo !== undefined || mode === 'fourcolor' || (!mode && filter === 'fourcolor');

/** The metadata as plain data for a JSON text. */
export function plainMeta({ pixelData, ...meta }: DrawingMeta): object {
  if (!pixelData) return meta;
  const { pixelColors, colorMap, cols, rows, cellSize, blockSize, chart } = pixelData;
  const unread = unreadCells(pixelData);
  // Cells may be entries of the palette, which carry more than a drawing needs.
  const plain = (cell: Bead | null) => cell && { name: cell.name, hex: cell.hex };
  return {
    ...meta,
    pixelData: {
      pixelColors: pixelColors.map((row) => row.map(plain)),
      colorMap: Object.fromEntries(
        [...colorMap].map(([hex, { name, count }]) => [hex, { name, hex, count }]),
      ),
      gridW: cols,
      gridH: rows,
      cellSize,
      blockSize,
      underReview: unread.length && typeof chart?.img === 'string' ? { unread, chart } : undefined,
    },
  };
}
