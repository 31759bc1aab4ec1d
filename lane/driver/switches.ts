import { experiment, kill, number, presence, unlessOff } from '../core/switch-forms.ts';

/** A whole run. */
export const DRIVER_SWITCHES = {
  /** Keeps which stage brought each code of the legend. */
  LEG_TAIL_PRUNE: kill,
  FS_RETRY_OFF: presence,
  SIZE_CAP_CELLS: number(25600),
  CELL_FLIP: experiment,
  /** Reads a framed key without the reader of app exports. */
  LGONLY_APP_OFF: presence,
  /** Try the phone's reading first, or the short one for drawn charts, that one perhaps only on likely pictures. */
  VOZAZO_LANE: experiment,
  THIN_ROUTE: experiment,
  /** Pictures of more colours are photographs. */
  THIN_ROUTE_MAXC: number(64),
  WM_GATE: unlessOff,
  WM_PAPER_LUM: number(120),
  WM_PAPER_DEV: number(60),
  WM_PAPER_SAT: number(18),
  WM_PAPER_P10: number(60),
  WM_PAPER_INK: number(0.85),
};
