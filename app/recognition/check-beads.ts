import { editor } from '../canvas/state.ts';
import { isUnread } from '../pattern/unread.ts';

export const BLANK = '空';
export const UNREAD = '?';

/** One cell of the grid as the colour check sees it. */
export interface CheckBead {
  /** Row × columns + column. */
  id: number;
  x: number;
  y: number;
  hex: string | null;
  /** Bead code, or the bucket of empty or unread cells. */
  key: string;
  unread: boolean;
}

/** The beads of the current pattern. What is unread follows from the pattern, so an undone judgement comes back. */
export function beadsToCheck(): CheckBead[] {
  const pattern = editor.currentPixelData;
  if (!pattern) return [];
  return pattern.pixelColors.flatMap((row, y) =>
    row.map((cell, x): CheckBead => {
      const id = y * pattern.cols + x;
      const unread = isUnread(pattern, id);
      return { id, x, y, hex: cell?.hex ?? null, key: cell?.name ?? (unread ? UNREAD : BLANK), unread };
    }),
  );
}
