import { experiment, kill, number, numberIfSet } from '../core/switch-forms.ts';

/** What the print around a chart says of its size. */
export const RULERS_SWITCHES = {
  RULER_GEOFIX: kill,
  RULER_GEOFIX2: experiment,
  RULER_GEOFIX2_COUNT: experiment,
  RULER_OCR: experiment,
  RULER_ARB: experiment,
  RULER_ARB_CONF: number(0.5),
  TITLE_META: experiment,
  ROCR_MS: (text: string | undefined) => numberIfSet(20_000)(text || undefined),
};
