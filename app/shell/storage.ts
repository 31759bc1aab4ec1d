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

export interface StoredRecord<Form> {
  /** Null when nothing is stored, and when there is trouble. */
  record: Form | null;
  /** `unreadable`: the storage refuses to answer now. `damaged`: what it holds isn't a record of the schema's form. */
  trouble: 'unreadable' | 'damaged' | null;
}

/** The stored record, and what is wrong when there is none: for what people would miss. */
export function examineRecord<Schema extends v.GenericSchema>(
  key: string,
  schema: Schema,
): StoredRecord<v.InferOutput<Schema>> {
  try {
    const text = localStorage.getItem(key);
    if (text === null) return { record: null, trouble: null };
    const record = parseRecord(text, schema);
    return { record, trouble: record === null ? 'damaged' : null };
  } catch {
    return { record: null, trouble: 'unreadable' };
  }
}

/** The stored record when it has the schema's form, else null. */
export const readRecord = <Schema extends v.GenericSchema>(
  key: string,
  schema: Schema,
): v.InferOutput<Schema> | null => examineRecord(key, schema).record;

/**
 * Changes a record that people have put work into. `change` gets the record, or null where there is none, and answers
 * what shall be stored, or null to leave everything as it is. True once the change is stored.
 *
 * A record that can't be read now is never written over, and a damaged one is first set aside under a key of its own.
 */
export function changeRecord<Schema extends v.GenericSchema>(
  key: string,
  schema: Schema,
  change: (record: v.InferOutput<Schema> | null) => v.InferOutput<Schema> | null,
): boolean {
  const { record, trouble } = examineRecord(key, schema);
  if (trouble === 'unreadable') return false;
  const changed = change(record);
  if (changed === null) return false;
  return (trouble === null || setAside(key)) && writeRecord(key, changed);
}

/** Keeps a copy of the text under the key, one only however often it is asked for. */
function setAside(key: string): boolean {
  try {
    const text = localStorage.getItem(key);
    if (text === null) return true;
    let copy = 1;
    const copyKey = () => `${key}_damaged${copy}`;
    while (![null, text].includes(localStorage.getItem(copyKey()))) copy++;
    localStorage.setItem(copyKey(), text);
    return true;
  } catch {
    return false;
  }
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
