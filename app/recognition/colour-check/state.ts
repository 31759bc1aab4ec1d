import { recognition } from '../session.ts';
import { bucketsOf, type CheckBead, type CheckBucket } from './model.ts';

/** What the colour check shows. The selection always lies within the active bucket. */
export const colourCheck = {
  beads: [] as CheckBead[],
  activeKey: '',
  sel: new Set<number>(),
  /** Touches select instead of scrolling. */
  paint: false,
  /** Bead codes that were given lately, newest first. */
  mru: [] as string[],
};

export const currentBuckets = (): CheckBucket[] => bucketsOf(colourCheck.beads, recognition.expected);

export const activeBeads = (): CheckBead[] =>
  colourCheck.beads.filter(({ key }) => key === colourCheck.activeKey);
