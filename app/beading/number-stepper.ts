import type { TemplateResult } from 'lit-html';
import { stepper } from '../shell/controls.ts';

/** A number that is changed by one, within its limits. */
export function numberStepper(
  value: number,
  least: number,
  most: number,
  change: (value: number) => void,
  id?: string,
): TemplateResult {
  const step = (by: number) => change(Math.min(Math.max(value + by, least), Math.max(least, most)));
  return stepper(value, step, id);
}
