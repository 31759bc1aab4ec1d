import { experiment, number, numberIfSet, text } from '../core/switch-forms.ts';

/** Comparing colours. The engine reads these once, at first use. */
export const COLOUR_SWITCHES = {
  CARB_CACHE_MAX: numberIfSet(40000),
  LEG_FAM_DE: number(8),
  LEG_FAM_MODE: text('near'),
  LEG_FAM_METRIC: text('lab'),
  LEG_FAM_GATE: experiment,
};
