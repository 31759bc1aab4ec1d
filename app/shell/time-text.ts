export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** "2026-12-25 08:05", by the phone's own clock. */
export function dayAndTime(time: Date): string {
  const day = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-');
  return `${day} ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
}
