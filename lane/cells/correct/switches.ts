import { kill, number, presence } from '../../core/switch-forms.ts';

/** Correcting the grid by the chart's key, and the key by the grid. */
export const CORRECT_SWITCHES = {
  CDEC_SKIP_ROUTED: kill,

  // Codes that the key doesn't have
  CD_APPEAL_MARGIN: number(5),
  CD_APPEAL_CAP: number(40),
  CD_OVERLAP_MIN: number(0.5),
  GATE_OFF: presence,
  GATE_D_GRID: number(25),
  GATE_D_PAL: number(35),

  // Numbers of cells
  INK_FIX: kill,
  COUNT_ALIGN: kill,
};
