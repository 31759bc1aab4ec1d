import type { CellCodes } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { GridColours } from './grid-colours.ts';

/** How a scan may be narrowed, and which readers help it. */
export interface LegendScanOptions {
  /** Rows of the picture that hold the legend and little else. */
  region?: { y0: number; y1: number } | null;
  /** Reads codes of the newer layout, with code and quantity side by side. */
  sessNew?: ModelSession | null;
  /** Reads the digits of quantities. */
  sessQty?: ModelSession | null;
  /** Reads the digits of quantities in brackets. */
  sessQtyP?: ModelSession | null;
  /** Reads whole blocks of 64 pixels. */
  sessHi?: ModelSession | null;
  /** The paper of a watermarked chart. */
  wm?: { base: Rgb } | null;
  /** Codes are dropped when their block's colour lies further from their bead's; 0 for never. */
  protDE?: number;
  /** Unread blocks are named by their colour when a bead's lies so near; 0 for never. */
  colorRecover?: number;
  colorRecoverMargin?: number;
  /** A key counts as borne out by its block's colour up to this distance; 0 to leave that out. */
  supportDE?: number;
  /** The scanned picture's width over the working picture's. */
  srScale?: number;
}

/** One block of a legend, or the place where one must be. Boxes may reach a little beyond the picture. */
export interface Candidate extends PixelBox {
  /** Pixels that speak for the block. */
  count: number;
  /** The block's own pixels, as places in the picture; none for slots and widened remnants. */
  pixels: Int32Array;
  /** Their mean colour. */
  mean: Rgb;
  /** The block's colour without its print; null until it is measured. */
  colour: Rgb | null;
  /** Found by the gap that it fills in a row, by its colour or by its print alone. */
  slot?: 'colour' | 'text';
  /** The size of the block that a text slot's print belongs to. */
  slotSize?: number;
  /** A pale badge: its code ends at this column, a bright half follows. */
  codeEnd?: number;
  /** The centres of the blocks beside it in its row, null at the row's ends; unknown for print without a block. */
  neighbours?: { left: number | null; right: number | null };
  /** The block is as white as the paper: its box was drawn around what is left of it. */
  isRemnant?: true;
  /** Cut from blocks that touched. */
  isPiece?: true;
  /** No block at all, most likely. */
  junk?: 'blank' | 'smallDark';
}

/** What a scan looks at. */
export interface ScanView {
  image: PixelImage;
  loc: GridGeometry;
  codes: CellCodes;
  /** Grid rows that count. */
  rows: number;
  grid: GridColours;
  /** The grid's lower edge. */
  gridBottom: number;
  /** The scanned rows, the last one excluded. */
  top: number;
  bottom: number;
  /** The rows were given, so nearly everything in them is legend. */
  framed: boolean;
}

/** Candidates side by side, and the mean height at which their centres lie. */
export interface Row<Item extends PixelBox = Candidate> {
  centre: number;
  items: Item[];
}

export const centreY = ({ y0, y1 }: PixelBox): number => (y0 + y1) / 2;
export const centreX = ({ x0, x1 }: PixelBox): number => (x0 + x1) / 2;

/** Puts each item into the first row whose centre lies closer than `tolerance`, else into a new one. */
export function groupRows<Item extends PixelBox>(
  items: readonly Item[],
  tolerance: number | ((item: Item) => number),
): Row<Item>[] {
  const rows: Row<Item>[] = [];
  for (const item of items) {
    const reach = typeof tolerance === 'number' ? tolerance : tolerance(item);
    const row = rows.find(({ centre }) => Math.abs(centre - centreY(item)) < reach);
    if (!row) rows.push({ centre: centreY(item), items: [item] });
    else {
      row.items.push(item);
      row.centre = row.items.reduce((sum, other) => sum + centreY(other), 0) / row.items.length;
    }
  }
  return rows;
}

export const byLeft = (a: PixelBox, b: PixelBox): number => a.x0 - b.x0;
