import * as v from 'valibot';
import { GATEWAY } from './cloud.ts';
import { maybe } from './lenient.ts';
import { readToken } from './login.ts';
import { readText, writeText } from './storage.ts';

/** What the cloud answers. Code 0 is success, 401 a login that has ended, 503 that no text messages are sent. */
const gatewayReply = v.object({
  code: v.number(),
  message: maybe(v.string()),
  data: v.optional(v.unknown()),
});

export type GatewayReply = v.InferOutput<typeof gatewayReply>;

const DEVICE = 'zqlt_devid';
const LONGEST_WAIT_MS = 12_000;

const failure = (message: string): GatewayReply => ({ code: -1, message });

/** Asks the library. Gives up after a while, so that no page waits for ever. */
export async function communityCall(op: string, fields: object = {}): Promise<GatewayReply> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(), LONGEST_WAIT_MS);
  try {
    const token = await readToken();
    const request = { action: 'community', op, ...fields, deviceId: deviceId(), ...(token && { token }) };
    const reply = await post(request, late.signal);
    return late.signal.aborted ? failure('超时') : reply;
  } finally {
    clearTimeout(timer);
  }
}

/** Asks for something about the account. */
export async function authCall(op: string, fields: object): Promise<GatewayReply> {
  return GATEWAY ? post({ action: 'auth', op, ...fields }) : failure('未配置');
}

async function post(request: object, signal?: AbortSignal): Promise<GatewayReply> {
  try {
    const reply = await fetch(GATEWAY, {
      method: 'POST',
      // Any other type would make browsers ask the gateway for leave first.
      headers: { 'Content-Type': 'text/plain;charset=UTF-8' },
      body: JSON.stringify(request),
      signal: signal ?? null,
    });
    return v.parse(gatewayReply, await reply.json());
  } catch {
    return failure('网络错误');
  }
}

/** Tells phones apart, also those that nobody has signed in on. */
function deviceId(): string {
  const known = readText(DEVICE);
  if (known) return known;
  const made = `w${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`;
  return writeText(DEVICE, made) ? made : `wfb${Date.now() % 100_000_000}`;
}
