import { APP_EXPORTS } from './app-exports.ts';
import { CHIPS } from './chips.ts';
import { STRIPS } from './strips.ts';

/** Legends that need more than a coloured field with a code on it, by name. */
export const LAYOUTS = {
  ...APP_EXPORTS,
  ...STRIPS,
  ...CHIPS,
};
