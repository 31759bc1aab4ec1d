import { experiment, kill, number, numberIfSet, numberOrNull, presence, text } from '../core/switch-forms.ts';

/** Correcting the grid by the chart's key, and the key by the grid. */
export const CORRECT_SWITCHES = {
  CDEC_SKIP_ROUTED: kill,

  // Codes that the key doesn't have
  CD_APPEAL_MARGIN: number(5),
  CD_APPEAL_CAP: number(40),
  CD_OVERLAP_MIN: number(0.5),
  CD_APPEAL_ADD_MIN: number(2),
  CD_REALCOV_MIN: number(0.6),
  LEG_NO_ADD_CORR: number(0.8),
  RC_FAM_TOL: number(4),
  GATE_OFF: presence,
  GATE_D_GRID: number(25),
  GATE_D_PAL: number(35),

  // Numbers of cells
  LEGZ_ON: presence,
  LEGZ_FRAC: number(0.5),
  INK_FIX: kill,
  COUNT_ALIGN: kill,

  // A key whose codes are beyond doubt
  RC_OFF: presence,
  RC_TOL: number(60),
  RC_MARGIN: number(8),
  RCOUNT_SYNTH_SKIP: kill,

  // Codes whose cells don't have one colour
  PH_OFF: presence,
  PH_MIN: number(10),
  PH_STD: number(32),
  PH_NEAR: number(0.4),
  PH_NEAR2: number(0.3),
  PH_STDH: number(45),
  PH_NEARC: number(0.45),
  PH_KEEP_STD: number(12),
  PH_KEEP_HEX: number(60),
  PH_KEEP_RATIO: number(0.48),
  PH_KEEP_HEX2: number(120),
  PH_EX_MARGIN: number(8),
  PH_TOL: number(60),
  PH_MARGIN: number(8),
  PH_SUBKEEP: kill,
  PHQ_ALL: presence,
  LEG_PHKEEP: experiment,

  // Beads misread alike in their cells and in the key
  XCV_OFF: presence,
  XCV_MIN: number(8),
  XCV_RATIO: number(0.3),
  XCV_DORPH: number(18),
  XCV_DTGT: number(38),

  // Votes by colour
  CARB_OFF: presence,
  CARB_NMIN: number(20),
  CARB_AGREE: numberOrNull,
  CARB_DHEX: number(20),
  CARB_MIX_AGREE: number(0.6),
  CARB_MIX_DHEX: number(12),
  CARB_MIX_NMIN: number(20),

  // A key that declares far more than there is
  LSG_OFF: presence,
  LEGEND_SUM_MAX: number(2),

  // Keys and quantities that can't be right
  QVG_OFF: presence,
  OQH_OFF: presence,
  OCR_QTY_HI: number(3),
  WM_OCR_TRUST: number(0.3),
  LEG_QVG_ZS: kill,
  QVG_ZERO_MAX: number(0.3),
  OBF_OFF: presence,
  OBF_MIN: number(6),
  OBF_ENDORSE: kill,
  OBF_HI: number(130),
  LEG_RARE_DROP: kill,
  LEG_TP_CDEC: numberIfSet(8),
  LEG_TP_CARB: numberIfSet(15),
  LEG_TP_STRIP: numberIfSet(5),
  LEG_TP_ROUTE: numberIfSet(3),

  // Keys that a correction brought
  LEG_ENS_MINC: number(3),
  LEG_ENS_MAXC: number(60),
  LEG_ENS_SUP: number(0.03),
  LEG_ENS_EXEMPT: text('carb,obf'),
  LEG_NULLQTY: kill,
  LEG_NQLATE_GSYN: experiment,

  // Cells outside the key that are left
  LEG_SWEEP: kill,
  LEG_SWEEP_MAX: number(40),
  LEG_SWEEP_CD: number(25),
  LEG_GRID_JUNK: kill,
  LEG_GJ_MAX: number(2),
};
