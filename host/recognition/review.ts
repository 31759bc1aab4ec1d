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
