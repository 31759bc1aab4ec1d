import type { PixelData } from '../pattern/types.ts';
import type { RecognitionResult } from './answer.ts';

const empty = () => ({
  /** Address of the picture under recognition. */
  lastRecognizeUri: null as string | null,
  /** The result that the user can return to from the colour check, and the pattern made from it. */
  cgApplied: null as RecognitionResult | null,
  appliedPattern: null as PixelData | null,
  /** Bead code → quantity declared by the chart's legend. */
  ccExpected: new Map<string, number>(),
  /** Codes whose declared quantity is only a count of the grid. */
  ccUnverified: new Set<string>(),
});

/** What the recognition screens hand on to each other. */
export const recognition = empty();

export function resetRecognition(): void {
  Object.assign(recognition, empty());
}
