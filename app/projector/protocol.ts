/**
 * Where the projector box listens, taken from its connection code. Bases are "http(s)://IPV4:PORT" without a trailing
 * slash: one for connection and liveness, one for frames, settings and the remote's keys.
 */
export interface ProjectorConnection {
  notifyUrl: string;
  frameUrl: string;
  /** May be empty. */
  token: string;
}

/** How long the box may take to answer. */
export const FRAME_TIMEOUT_MS = 10_000;
export const CONTROL_TIMEOUT_MS = 3000;

/** The picture as the box turns, scales and flips it for the full-screen view. */
export interface BoxView {
  rotate: 0 | 90 | 180 | 270;
  scale: number;
  mirror: boolean;
}

const REMOTE_KEYS = ['up', 'down', 'left', 'right', 'ok', 'back'] as const;
export type RemoteKey = (typeof REMOTE_KEYS)[number];

/** The box expects the token last and as it stands, and none at all when it is empty. */
function address(base: string, path: string, token: string, query = ''): string {
  const parts = [query, token && `token=${token}`].filter(Boolean);
  return base + path + (parts.length ? `?${parts.join('&')}` : '');
}

/**
 * The address of every request to the box. Callers add no headers: the box doesn't answer the question that a browser
 * asks before it sends one.
 */
export const ProjectorBoxProtocol = {
  activate: ({ notifyUrl, token }: ProjectorConnection) => address(notifyUrl, '/activate', token),
  version: ({ notifyUrl }: ProjectorConnection) => address(notifyUrl, '/ota/version', ''),
  frame: ({ frameUrl, token }: ProjectorConnection) => address(frameUrl, '/frame', token),
  keys: ({ frameUrl, token }: ProjectorConnection) => address(frameUrl, '/keys', token),

  /** Scale and stretch in percent. Turns, mirroring and shifts are drawn into the frame, so the box adds none. */
  pageSettings: (
    { frameUrl, token }: ProjectorConnection,
    { scale, aspectX }: { scale: number; aspectX: number },
    brightness: number,
  ) =>
    address(
      frameUrl,
      '/control',
      token,
      `rotate=0&scale=${scale / 100}&mirror=0&panx=0&pany=0&brightness=${brightness}&aspectx=${aspectX / 100}`,
    ),
  reset: ({ frameUrl, token }: ProjectorConnection) =>
    address(frameUrl, '/control', token, 'reset=1&calib=reset'),
  passthrough: ({ frameUrl, token }: ProjectorConnection, on: boolean) =>
    address(frameUrl, '/control', token, `passthrough=${on ? 1 : 0}`),
  leavePicture: ({ frameUrl, token }: ProjectorConnection) =>
    address(frameUrl, '/control', token, 'exitqr=1'),

  viewSettings: ({ notifyUrl, token }: ProjectorConnection, { rotate, scale, mirror }: BoxView) =>
    address(
      notifyUrl,
      '/control',
      token,
      `rotate=${rotate}&scale=${scale.toFixed(2)}&mirror=${mirror ? 1 : 0}`,
    ),
};

/** The known keys of a reply, in the order pressed. */
export function keysOf(reply: unknown): RemoteKey[] {
  const keys = (reply as { keys?: unknown } | null)?.keys;
  return Array.isArray(keys) ? keys.filter((key): key is RemoteKey => REMOTE_KEYS.includes(key)) : [];
}
