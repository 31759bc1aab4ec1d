/** Hands full of beads touch nothing for minutes. A phone that was left lying keeps its battery. */
const LEFT_ALONE_MS = 30 * 60_000;

let lock: Promise<WakeLockSentinel | null> | null = null;
let leftAlone: ReturnType<typeof setTimeout> | undefined;

/** Keeps the phone's screen from going dark. Each sign that somebody is there counts anew. */
export function keepScreenOn(): void {
  clearTimeout(leftAlone);
  leftAlone = setTimeout(letScreenDarken, LEFT_ALONE_MS);
  lock ??= requestLock();
}

export function letScreenDarken(): void {
  clearTimeout(leftAlone);
  void lock?.then((held) => held?.release());
  lock = null;
}

/** Older phones know no such thing, and one that is nearly empty refuses. */
async function requestLock(): Promise<WakeLockSentinel | null> {
  try {
    return await navigator.wakeLock.request('screen');
  } catch {
    return null;
  }
}
