import { count, experiment, number, text } from '../../core/switch-forms.ts';

/** Holding the key against what the text reader sees of it, and cells that don't fit it. */
export const TEXT_REVIEW_SWITCHES = {
  // Codes that only the text reader saw
  LEGKEY_PP: experiment,
  LEGKEY_ADD_CONF: number(0.75),
  LEGKEY_ADD_CAP: number(1.5),

  // Its codes as the whole key
  LEGKEY_SOLO: experiment,
  LEGKEY_SOLO_COV: number(0.5),
  LEGKEY_SOLO_GC: number(5),
  LEGKEY_SOLO_RGC: number(3),
  LEGKEY_SOLO_NN: number(0.5),
  LEGKEY_SOLO_D: number(12),

  // Codes that it didn't see
  LEGKEY_PURGE: experiment,
  LEGKEY_PURGE_D: number(25),
  LEGKEY_PURGE_MARGIN: number(4),
  LEGKEY_CHIP: experiment,

  // Cells outside the codes with a printed quantity
  LEG_RECLAIM: experiment,
  LEG_RECLAIM_D: number(15),
  LEG_RECLAIM_MARGIN: number(4),
  LEG_RECLAIM_BLANK_D: number(45),
  LEG_RECLAIM_COV: number(0.85),

  // Reading suspect cells as text
  CELL_PP_REREAD_MAX: number(400),
  CELL_PP_REREAD_MS: number(8000),
  CELL_PP_REREAD_CONF: number(0.8),
  CELL_PP_REREAD_GROUPS: text('AD'),
  CELL_PP_REREAD_BATCH: count(1),
};
