import { NativeError, type NativeReply } from './native.ts';

/** Every failure of the shim begins with "shim_" and its reason, which the phone's logs are searched for. */
export class ShimError extends Error {
  readonly reason: string;
  readonly reply: NativeReply | undefined;

  constructor(reason: string, message: string, reply?: NativeReply) {
    super(`shim_${reason}: ${message}`);
    this.reason = reason;
    this.reply = reply;
  }
}

/** What the phone's side says when it couldn't do something. */
export const refused = (reply: NativeReply): ShimError =>
  new ShimError(reply.reason || 'unknown', reply.message || JSON.stringify(reply).slice(0, 200), reply);

/** The same for a call that found no one, or no answer. */
export function asShimError(error: unknown): unknown {
  if (!(error instanceof NativeError)) return error;
  return new ShimError(error.reason === 'js_timeout' ? 'timeout' : error.reason, error.message);
}

/** A reply that says `ok`, or the failure that it tells. */
export function accepted(reply: NativeReply): NativeReply {
  if (reply?.ok !== true) throw refused(reply ?? {});
  return reply;
}
