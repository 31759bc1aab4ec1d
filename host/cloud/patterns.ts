import { gunzipSync, gzipSync } from 'node:zlib';
import type { Row } from '@libsql/client';
import { beadPicture, canShowBeads } from './bead-picture.ts';
import type { GridData } from './grid.ts';
import { squarePicture } from './square-picture.ts';

interface NewPattern {
  id: string;
  title: string;
  theme: string;
  nick: string;
  grid: GridData;
  /** Whose upload it is, for the review to judge. Without one it is the makers' own, and published at once. */
  account?: number;
}

/** The statement that adds a pattern. One that is there already stays as it is; a rejected one is judged anew. */
export function insertPattern({ id, title, theme, nick, grid, account }: NewPattern) {
  const counts = Object.values(grid.colorMap).map(({ count }) => count);
  const beads = counts.reduce((sum, count) => sum + count, 0);
  const now = Date.now();
  return {
    sql: `insert into patterns
      (id, account, title, theme, w, h, colours, beads, nick, status, submitted, approved, grid, preview)
      values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
      on conflict do update set status = 'pending', note = '' where status = 'rejected'`,
    args: [
      ...[id, account ?? null, title, theme, grid.w, grid.h, counts.length, beads, nick],
      ...(account ? ['pending', now, null] : ['approved', now, now]),
      gzipSync(JSON.stringify(grid)),
      // Always drawn from the pattern itself: a picture that was sent could show the review something else.
      canShowBeads(grid) ? null : squarePicture(grid),
    ],
  };
}

export const unpackGrid = (packed: Row[string]): GridData =>
  JSON.parse(gunzipSync(packed as ArrayBuffer).toString());

export const pictureOf = ({ grid, preview }: Row): { type: string; content: string | ArrayBuffer } =>
  preview
    ? { type: 'image/png', content: preview as ArrayBuffer }
    : { type: 'image/svg+xml', content: beadPicture(unpackGrid(grid)) };
