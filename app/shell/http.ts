/**
 * A request that fails when no reply has begun within `ms`. A reply of any status settles it;
 * reading its body afterwards has no time limit.
 */
export async function fetchWithTimeout(
  url: string,
  ms: number,
  opts: Pick<RequestInit, 'method' | 'body' | 'cache'> = {},
): Promise<Response> {
  const cancel = new AbortController();
  const timer = setTimeout(() => cancel.abort(new Error('timeout')), ms);
  try {
    return await fetch(url, { ...opts, signal: cancel.signal });
  } finally {
    clearTimeout(timer);
  }
}

/** Whether a request is answered in time, with a status of success. */
export const succeeds = (url: string, ms: number): Promise<boolean> =>
  fetchWithTimeout(url, ms).then(
    ({ ok }) => ok,
    () => false,
  );
