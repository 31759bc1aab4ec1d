import type { PixelData } from './types.ts';

/** Whether a cell (row × `cols` + column) of a read chart still waits for a person to tell what is in it. */
export const isUnread = ({ pixelColors, cols, unread, reviewedBlank }: PixelData, cell: number): boolean =>
  unread?.has(cell) === true &&
  !reviewedBlank?.has(cell) &&
  !pixelColors[Math.floor(cell / cols)]?.[cell % cols];

export const unreadCells = (pattern: PixelData): number[] =>
  [...(pattern.unread ?? [])].filter((cell) => isUnread(pattern, cell));
