import * as v from 'valibot';
import { listOf, maybe } from '../shell/lenient.ts';
import type { NativeBridges } from '../shell/native.ts';

/** Whether drawings are files of the phone. In a plain browser they lie in local storage. */
export const USE_FILE_STORAGE = 'FileBridge' in globalThis;

const text = v.nullish(v.string());
const entry = v.object({
  name: v.string(),
  path: v.string(),
  thumb: v.nullish(v.string(), null),
  mtime: maybe(v.number()),
});
const reply = v.object({
  ok: v.boolean(),
  error: v.nullish(v.string(), ''),
  data: text,
  dataUrl: text,
  list: v.optional(listOf(entry)),
});

/** Asks the phone's file store. Throws when it can't be asked or answers nonsense. */
export function askFiles(
  operation: keyof NonNullable<NativeBridges['FileBridge']>,
  ...parameters: string[]
): v.InferOutput<typeof reply> {
  const files = window.FileBridge as Record<string, (...parameters: string[]) => string> | undefined;
  if (!files) throw new Error('no file store');
  return v.parse(reply, JSON.parse(files[operation](...parameters)));
}
