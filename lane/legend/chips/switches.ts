import { experiment, kill, number, numberIfSet, presence, text } from '../../core/switch-forms.ts';

/** Legends printed as rows of colour chips under the grid. */
export const CHIPS_SWITCHES = {
  // Finding the chips
  CHIP_STRIP_WIN: number(14),
  CHIP_STRIP_HYST: kill,
  CHIP_STRIP_EXT: kill,
  CHIP_STRIP_FIND_DBG: presence,
  CHIP_ROUTE_DBG: presence,
  SWALLOW_STRIP: kill,
  CHIP_RESCAN: kill,
  /** Print that low tells a family of charts that the second cell model reads. */
  CHIP_ROUTE_TH: number(10),

  // Naming them by their colour
  CHIP_PAL_ROWGATE: kill,
  CHIP_PAL_ROWTH: number(0.6),
  CHIP_PAL_SHIFT: experiment,

  CHIP_PAL: kill,
  CHIP_ANCHOR: kill,
  CHIP_ANCHOR_MAXN: number(15),
  CHIP_ANCHOR_BD: number(14),
  CHIP_ANCHOR_CD: number(25),
  SYNTH_RELABEL: kill,
  /** As far as `CHIP_ANCHOR_CD` where it isn't set. */
  SYNTH_RELABEL_CD: (text: string | undefined) => (text ? Number(text) : null),
  SYNTH_RELABEL_FR: number(0.6),
  SYNTH_RELABEL_DOM: number(12),
  SYNTH_RELABEL_MARGIN: number(4),
  SYNTH_RELABEL_MAXFRAC: number(0.35),
  LEG_ORPHAN_SWEEP: kill,
  LEG_ORPHAN_CD: number(25),

  // Reading quantities on them
  CHIP_QTY64_MAXH: number(21),
  CHIP_QTY_SEGFIX: kill,
  CHIP_QTY_WIDEN: kill,
  CHIP_QTY_ASPECT: number(0.62),

  // Chips with the quantity beside them
  BSTRIP_GMERGE: kill,
  BSTRIP_GMERGE_L1: kill,

  LEG_BSTRIP: kill,
  BSTRIP_RESCUE: kill,
  BSTRIP_RESCUE_TWIN: number(20),
  BSTRIP_RESCUE_DE: number(22),
  BSTRIP_RESCUE_MG: number(25),

  // Quantities under the chips
  QTY_S221_SCANHANG: kill,
  QTY_S221_TEXTROW: kill,
  QTY_S221_XDROP: kill,
  QTY_S221_FRAG: kill,
  QTY_S221_LEADDROP: kill,
  QTY_S221_POSCODE: kill,

  // Which quantities count
  CHIP_QTY: kill,
  CHIP_QTY_MODEL: text(''),
  CHIP_QTY_MODEL_FILE: text(''),
  LEG_STRIP221: kill,
  LEG_QTY_GUARD: kill,
  QTY_S221_ORPHAN: kill,
  QTY_S221_1DIG: kill,
  LEG_QTY_MUTUAL: kill,
  QTY_CONFLICT: kill,
  QTY_S221_TRUST: kill,
  LEG_QTY_S: kill,
  OCR_QTY_PRS_LO: numberIfSet(0.85),
  OCR_QTY_PRS_HI: numberIfSet(1.15),
};
