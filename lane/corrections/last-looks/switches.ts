import { experiment, kill, number, numberIfSet, numberOrNull, text } from '../../core/switch-forms.ts';

/** The last looks at a chart that was read and corrected. */
export const LAST_LOOKS_SWITCHES = {
  // Keys on a row of small chips
  LEG_CAPKEY: experiment,

  // Unsure codes, judged by what the picture does to colours
  COLOR_ARB: experiment,
  CARB_GLO: number(1),
  CARB_GFLOOR: number(0.5),
  CARB_MINN: number(5),
  CARB_TOPFR: number(0.2),
  CARB_RESMAX: number(40),
  CARB_MARGIN: number(15),
  CARB_DMAX: number(45),
  CARB_DSMAX: number(100),
  CARB_REFD: number(30),
  CARB_PD: number(25),
  CARB_MBADD: number(5),
  CARB_TCAP: number(50),
  CARB_FCAP: number(0.05),

  // Reading the chart again with another lattice
  LEG_PITCH2X: kill,
  LEG_PITCH2X_TH: number(0.1),
  OYCALIB_VETO: kill,
  OYCALIB_VETO_D: number(0.4),

  // Codes that only misread cells brought into the key
  LEG_ALIAS: kill,
  LEG_CHIP_RESTORE: experiment,
  ALIAS_WIDE: kill,
  LEG_ALIAS_PROG: kill,
  LEG_ORPHAN: kill,
  ORPHAN_MIN: numberOrNull,
  ORPHAN_DCOL: number(40),
  LEG_STARVE: kill,
  STARVE_SUP: number(0.5),
  STARVE_HUNGRY: number(0.6),
  STARVE_R: number(50),
  STARVE_R2: number(70),
  STARVE_CHROMA: kill,
  STARVE_EXT: kill,

  // Rows and keys that are left over
  LEG_TRIM2: kill,
  LEG_ZOMBIE: kill,
  LEG_ZOMBIE_SUP: number(0.5),
  LEG_ZOMBIE_MAX: number(1),
  LEGEND_XCVKEY_PURGE: kill,

  // Every cell's colour against the key's
  GRID_COLOR_ARB: kill,
  GCA_VD: number(35),
  GCA_FD: number(30),
  GCA_MG: number(15),
  GCA_FILLD: number(28),
  GCA_FMG: number(8),
  GCA_PAPD: number(22),

  // A second model for small cells
  SMALLCELL_2OP: kill,
  SMALLCELL_2OP_PITCH: number(24),
  SMALLCELL_2OP_PITCH_HI: number(20),
  SMALLCELL_2OP_GAP: number(2),
  SMALLCELL_2OP_GAP_HI: number(3),
  SMALLCELL_2OP_NEWMIN: number(20),
  SMALLCELL_2OP_NEWQTY: numberIfSet(0.9),
  SMALLCELL_2OP_MODEL: text('cellcnn_grid101v18b_full.onnx'),

  // Beads known by their shape
  BEAD_VETO: kill,
  BEAD_FILL: kill,
  BEAD_VETO_MODEL: text('cellcnn_beadv12.onnx'),
  BEAD_VETO_P: number(0.99),
  BF_PB: number(0.25),
  BF_D: number(40),
  BF_MG: number(8),
  BF_FUSE: number(0.1),
  BF_EDGE: experiment,

  // Pale codes on white beads
  INK_RESCUE: kill,
  INK_MIN: number(6),
  INK_FUSE: number(0.2),
  INK_MAX: number(500),
  INK_MS: number(1500),
  INK_G: number(1),

  // Codes that a watermark spoiled
  LEG_ORPHAN_FIX: experiment,
  WM_REANCHOR: experiment,
  ORPHAN_MAX: number(19),
  ORPHAN_DE: number(40),
  ORPHAN_MARGIN: number(20),
  ORPHAN_NULL_DE: number(90),
  WM_DE: number(40),
  WM_DE1: number(25),
  WM_MARGIN: number(10),
  WM_IMPROVE: number(15),
};
