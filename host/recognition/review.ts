import type { LaneFullResult } from '../../lane/phone/result.ts';

/** What readers of charts add to an answer, so that the app knows how far to trust it. */
export interface Review {
  /** The unread cells' share of all cells. */
  unreadRatio: number;
  /** Too many are missing to go on without a person's eye. */
  readFailed: boolean;
  /** Enough was read for a person to fill in the rest. */
  canReviewPartial: boolean;
}

const MAX_UNREAD = 0.02;
const MAX_UNREAD_FOR_REVIEW = 0.25;

interface Counts {
  cols: number;
  rows: number;
  /** Cells of which a code was read. */
  filled: number;
  unreadN: number;
}

export function reviewOf({ cols, rows, filled, unreadN }: Counts): Review {
  const unreadRatio = unreadN / (cols * rows);
  const readFailed = unreadRatio > MAX_UNREAD;
  return {
    unreadRatio,
    readFailed,
    canReviewPartial: readFailed && unreadN <= MAX_UNREAD_FOR_REVIEW * (unreadN + filled),
  };
}

/** On charts that were read well, the counts of single colours differ by less from what the key declares. */
const MAX_ASTRAY = 0.02;

/** Whether the phone's engine doubts a chart that it read, or the chart's key says that beads were missed or misread. */
export const isDoubted = ({
  lowConfidence,
  conservation: { declaredSum, diffSum },
}: Pick<LaneFullResult, 'lowConfidence' | 'conservation'>): boolean =>
  lowConfidence || diffSum > MAX_ASTRAY * declaredSum;
