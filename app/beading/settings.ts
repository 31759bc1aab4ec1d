import * as v from 'valibot';
import { assign } from '../shell/assign.ts';
import { clamp } from '../shell/clamp.ts';
import { readRecord, writeRecord } from '../shell/storage.ts';

const SETTINGS_KEY = 'bd_settings';

/** Longest times that can be set. */
export const MOST_WORK_MIN = 120;
export const MOST_REST_SEC = 600;

/** Whatever is stored, or null. */
const stored = v.optional(v.unknown(), null);
const onUnlessFalse = v.pipe(
  stored,
  v.transform((value) => value !== false),
);
const wholeNumber = (most: number) =>
  v.pipe(
    stored,
    v.transform((value) => clamp(Number.parseInt(String(value), 10) || 20, 1, most)),
  );

const settings = v.object({
  /** A white rim on the beads of the current colour. */
  hlStroke: onUnlessFalse,
  centerCross: v.pipe(stored, v.transform(Boolean)),
  eyeOn: onUnlessFalse,
  eyeWorkMin: wholeNumber(MOST_WORK_MIN),
  eyeRestSec: wholeNumber(MOST_REST_SEC),
});

/** What the user has chosen for every beading. */
export const guideSettings = v.parse(settings, {});

export function loadGuideSettings(): void {
  assign(guideSettings, readRecord(SETTINGS_KEY, settings) ?? v.parse(settings, {}));
}

export function saveSettings(): void {
  writeRecord(SETTINGS_KEY, guideSettings);
}
