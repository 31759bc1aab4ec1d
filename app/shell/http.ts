/** A request whose reply, of any status, has to be there within `ms`, its body included. `cancel` gives it up earlier. */
export async function fetchWithTimeout(
  url: string,
  ms: number,
  {
    cancel = new AbortController(),
    ...opts
  }: Pick<RequestInit, 'method' | 'body' | 'cache'> & { cancel?: AbortController } = {},
): Promise<Response> {
  // It goes on when the reply has begun: one that stalls half-way would hold its connection for good.
  setTimeout(() => cancel.abort(new Error('timeout')), ms);
  return fetch(url, { ...opts, signal: cancel.signal });
}

/** Whether a request is answered in time, with a status of success. */
export const succeeds = (url: string, ms: number): Promise<boolean> =>
  fetchWithTimeout(url, ms).then(
    ({ ok }) => ok,
    () => false,
  );
