import medians from '../palette_medians.json' with { type: 'json' };
import type { Rgb } from './lab.ts';

/** The colour that a bead's cells show on rendered charts, by code; the rest have only their palette colour. */
export const PALETTE_MEDIANS = medians as unknown as Readonly<Record<string, Rgb | undefined>>;
