import { recognition } from '../session.ts';
import { bucketsOf, type CheckBead, type CheckBucket } from './model.ts';

/** What the colour check shows. The selection always lies within the active bucket. */
export const _cc = {
  beads: [] as CheckBead[],
  activeKey: '',
  sel: new Set<number>(),
  /** Touches select instead of scrolling. */
  paint: false,
  /** Bead codes that were given lately, newest first. */
  mru: [] as string[],
};

export const ccBucketEntries = (): CheckBucket[] => bucketsOf(_cc.beads, recognition.ccExpected);

export const activeBeads = (): CheckBead[] => _cc.beads.filter(({ key }) => key === _cc.activeKey);
