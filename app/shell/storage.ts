import * as v from 'valibot';

/** Local storage that never fails: an unreadable text counts as absent, a text that can't be written is left out. */
export function readText(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** Whether the text was stored; most callers can do without. */
export function writeText(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}

export function removeText(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {}
}

/** The stored record when it has the schema's form, else null. */
export function readRecord<Schema extends v.GenericSchema>(
  key: string,
  schema: Schema,
): v.InferOutput<Schema> | null {
  const text = readText(key);
  return text === null ? null : parseRecord(text, schema);
}

export function writeRecord(key: string, record: unknown): boolean {
  return writeText(key, JSON.stringify(record));
}

/** A text from outside as a record, or null when it isn't JSON of the schema's form. */
export function parseRecord<Schema extends v.GenericSchema>(
  text: string,
  schema: Schema,
): v.InferOutput<Schema> | null {
  try {
    const result = v.safeParse(schema, JSON.parse(text));
    return result.success ? result.output : null;
  } catch {
    return null;
  }
}
