import type { CheckBead } from '../check-beads.ts';
import { recognition } from '../session.ts';
import { bucketsOf, type CheckBucket } from './model.ts';

/** What the colour check shows. The selection always lies within the active bucket. */
export const colourCheck = {
  beads: [] as CheckBead[],
  activeKey: '',
  selected: new Set<number>(),
  /** Touches select instead of scrolling. */
  paint: false,
  /** Bead codes that were given lately, newest first. */
  recent: [] as string[],
};

export const currentBuckets = (): CheckBucket[] => bucketsOf(colourCheck.beads, recognition.expected);

export const activeBeads = (): CheckBead[] =>
  colourCheck.beads.filter(({ key }) => key === colourCheck.activeKey);
