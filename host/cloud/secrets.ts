import { createHash, randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

/** About a tenth of a second and 32 MB for each guess. */
const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 2 ** 26 };

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** For what people can remember or type: slow to guess, and salted. */
export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(secret, salt, 32, COST);
  return `${salt.toString('base64')} ${hash.toString('base64')}`;
}

/** Takes as long without a hash as with one, so that nobody learns from it which accounts exist. */
export async function isSecret(secret: string, stored: string | undefined): Promise<boolean> {
  const [salt, hash] = (stored ?? `${'A'.repeat(24)} ${'A'.repeat(43)}=`)
    .split(' ')
    .map((part) => Buffer.from(part, 'base64'));
  const isSame = timingSafeEqual(await derive(secret, salt, 32, COST), hash);
  return isSame && stored !== undefined;
}

export const newToken = (): string => randomBytes(32).toString('base64url');

/** Tokens are too long to be guessed, so a quick hash does. */
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('base64');
