/** How a switch's text is understood; undefined when the host doesn't set it. */
export type Form<Value> = (text: string | undefined) => Value;

/** On unless "0". */
export const kill: Form<boolean> = (text) => text !== '0';
/** On unless "off". */
export const unlessOff: Form<boolean> = (text) => text !== 'off';
/** On unless "0"; with "dbg" a thing is looked for, but nothing follows from it. */
export const killOrDebug: Form<'off' | 'dbg' | 'on'> = (text) => {
  if (text === '0') return 'off';
  return text === 'dbg' ? 'dbg' : 'on';
};
/** Off unless "1". */
export const experiment: Form<boolean> = (text) => text === '1';
/** On with any text, "0" included. */
export const presence: Form<boolean> = (text) => Boolean(text);
/** A text that is no number becomes not-a-number, and every comparison with it fails. */
export const number =
  (fallback: number): Form<number> =>
  (text) =>
    text ? Number(text) : fallback;
/** For a switch that several places read, each with a default of its own. */
export const numberOrNull: Form<number | null> = (text) => (text ? Number(text) : null);
/** Like `number`, but an empty text counts as 0. */
export const numberIfSet =
  (fallback: number): Form<number> =>
  (text) =>
    text === undefined ? fallback : Number(text);
/** A whole number from 1 on: with anything else, work done in batches would never end. */
export const count =
  (fallback: number): Form<number> =>
  (text) =>
    Number.isInteger(Number(text)) && Number(text) > 0 ? Number(text) : fallback;
export const text =
  (fallback: string): Form<string> =>
  (value) =>
    value || fallback;
/** Numbers separated by commas. */
export const numbers: Form<number[]> = (text) => (text ? text.split(',').map(Number) : []);

/** A file's name, or null when "off". */
export const fileUnlessOff =
  (fallback: string): Form<string | null> =>
  (value) =>
    value === 'off' ? null : value || fallback;

/** Two thresholds as "0.15:0.10", or null for "0". */
export const pairUnlessOff =
  (first: number, second: number): Form<[number, number] | null> =>
  (text) => {
    if (text === '0') return null;
    const parts = /^([\d.]+):([\d.]+)$/.exec(text ?? '');
    return parts ? [Number(parts[1]), Number(parts[2])] : [first, second];
  };
