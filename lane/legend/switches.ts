import { count, number, presence, unlessOff } from '../core/switch-forms.ts';

/** Reading glyphs and legends. */
export const LEGEND_SWITCHES = {
  LEG_HI_MAXB: number(2048),
  LEG_HI_CHUNK: count(512),
  LC_NOFLOOD: presence,
  LC_NOFRAME: presence,
  LC_NOFRAME_BFS: presence,
  LEG_RENDER_FIX: presence,
  LEG_RF_DBG: presence,
  NQ_POLAR_OFF: presence,
  QTY_WMFIX: unlessOff,
  QTY_SRDBG: presence,
};
