import { get, set } from 'idb-keyval';

const SEALED = 'sealed:';
const KEY_NAME = 'text-key';
const IV_BYTES = 12;

/** Lies in the browser's own database and can be used there, not read out. */
async function ownKey(): Promise<CryptoKey> {
  const known = await get<CryptoKey>(KEY_NAME);
  if (known) return known;
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  await set(KEY_NAME, key);
  return key;
}

/** For texts that shall not lie readable in local storage. As it is, where the page has no means to seal it. */
export async function seal(text: string): Promise<string> {
  try {
    const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
    const sealed = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await ownKey(),
      new TextEncoder().encode(text),
    );
    return SEALED + btoa(String.fromCharCode(...iv, ...new Uint8Array(sealed)));
  } catch {
    return text;
  }
}

/** Null when the key has gone; texts of older versions were never sealed. */
export async function unseal(text: string): Promise<string | null> {
  if (!text.startsWith(SEALED)) return text;
  try {
    const bytes = Uint8Array.from(atob(text.slice(SEALED.length)), (character) => character.charCodeAt(0));
    const opened = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: bytes.subarray(0, IV_BYTES) },
      await ownKey(),
      bytes.subarray(IV_BYTES),
    );
    return new TextDecoder().decode(opened);
  } catch {
    return null;
  }
}
