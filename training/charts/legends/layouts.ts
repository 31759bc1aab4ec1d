/*
 * Joins the three families in one record, whose type demands a layout for every laid-out kind.
 */
import type { LaidOutLegend } from '../look.ts';
import { APP_EXPORTS } from './app-exports.ts';
import { CHIPS } from './chips.ts';
import type { Layout } from './layout.ts';
import { STRIPS } from './strips.ts';

export const LAYOUTS: Record<LaidOutLegend, Layout> = {
  ...APP_EXPORTS,
  ...STRIPS,
  ...CHIPS,
};
