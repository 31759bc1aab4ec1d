/**
 * Words a timestamp's age in the largest unit that fits, rounded down.
 */
const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const MONTH = 30 * DAY;

/** How long ago a time in milliseconds was, in words. */
export function ago(time: number | undefined): string {
  // 0 counts as unknown too.
  if (!time) return '—';
  const seconds = Math.floor((Date.now() - time) / 1000);
  if (seconds < MINUTE) return '刚刚';
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)} 分钟前`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)} 小时前`;
  if (seconds < MONTH) return `${Math.floor(seconds / DAY)} 天前`;
  // Months are a flat 30 days: 65 days give 2.
  return `${Math.floor(seconds / MONTH)} 个月前`;
}
