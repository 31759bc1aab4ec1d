import { ProjectorBoxProtocol } from './protocol.ts';
import { readConnection, storeBases } from './records.ts';

/** The box that full-screen pictures go to. It stays the same until another code is read or the app starts anew. */
const link = { notifyUrl: '', frameUrl: '' };

/** Takes over the addresses of a code just read, and wakes the box without waiting for it. */
export function initProjection(notifyUrl: string, frameUrl: string): void {
  Object.assign(link, { notifyUrl, frameUrl });
  storeBases(notifyUrl, frameUrl);
  new Image().src = ProjectorBoxProtocol.activate(readConnection());
}

export function startFrameSender(): void {
  const { notifyUrl, frameUrl } = readConnection();
  Object.assign(link, { notifyUrl, frameUrl });
}
