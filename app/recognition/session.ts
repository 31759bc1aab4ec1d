import type { PixelData } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { decodePicture, loadPicture, type Picture, readLocalFile } from '../shell/picture.ts';
import type { RecognitionResult } from './answer.ts';

const empty = () => ({
  /** Address of the picture under recognition. */
  chartUri: null as string | null,
  /** The result that the user can return to from the colour check, and the pattern made from it. */
  applied: null as RecognitionResult | null,
  appliedPattern: null as PixelData | null,
  /** Bead code → quantity declared by the chart's legend. */
  expected: new Map<string, number>(),
  /** Codes whose declared quantity is only a count of the grid. */
  unverified: new Set<string>(),
});

/** What the recognition screens hand on to each other. */
export const recognition = empty();

let chart: { uri: string; picture: Promise<Picture | null> } | null = null;

/** The chart's picture. Asked for when its reading begins, it is there when the reading ends. */
export function chartPicture(uri: string | null): Promise<Picture | null> {
  if (!uri) return Promise.resolve(null);
  if (chart?.uri !== uri) chart = { uri, picture: decodedAt(uri) };
  return chart.picture;
}

/** An image element would be decoded while the page draws it, which holds the screen up, and again for every use. */
async function decodedAt(uri: string): Promise<Picture | null> {
  const file = await readLocalFile(uri);
  return file ? decodePicture(file).catch(() => null) : loadPicture(uri);
}

export function resetRecognition(): void {
  assign(recognition, empty());
  // A photograph takes 50 MB.
  chart = null;
}
