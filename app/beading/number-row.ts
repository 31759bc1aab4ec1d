import type { TemplateResult } from 'lit-html';
import { stepperRow } from '../shell/controls.ts';

/** A number that is changed by one, within its limits. */
export function numberRow(
  text: string,
  value: number,
  [least, most]: [number, number],
  change: (value: number) => void,
  id?: string,
): TemplateResult {
  const step = (by: number) => change(Math.min(Math.max(value + by, least), Math.max(least, most)));
  return stepperRow(text, value, step, id);
}
