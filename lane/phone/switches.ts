import { experiment, kill, number, presence } from '../core/switch-forms.ts';

/** The reading that phones do. */
export const PHONE_SWITCHES = {
  VOZAZO_DBG: presence,
  PP_PROFILE: presence,
  VOZAZO_GEOPP: kill,
  PPDGEO: kill,
  /** How long an attempt may take; 0 is as long as it needs. */
  VOZAZO_BUDGET_MS: number(0),
  LSEG_SELFREAD: kill,
  LEG_CHIP_RESCUE: kill,
  LEG_CHIPGRID: experiment,
  /** Drops codes that stand on no colour, and looks further down where quantities are missing. */
  LEG_BAND_GUARD: kill,
  /** How many cells below the legend's rows the first look reaches. */
  LEG_BAND_EXT: number(1.25),
  LEG_STRIP_NATIVE_DET: experiment,
  LEG_VISION: kill,
  LEG_VISION_PAD: kill,
  LSEG_GAPREAD: kill,
  LEG_TITLE_DEFICIT: kill,
  LSD_LATTICE: kill,
  LINES_GEO: kill,
  VOZAZO_ROCR_MS: number(60_000),
  VOZAZO_RING_MIN: number(0.95),
  VOZAZO_EARLY_STOP: number(1),
  MEAS_RELEASE: kill,
  HEADER_PROBE: kill,
  VOZAZO_SWMATCH: kill,
  VOZAZO_READ_CONF: number(0.5),
  VOZAZO_GRID_COORD: kill,
  VOZAZO_COLOR: kill,
  VOZAZO_COLOR_OVERRULE_PITCH: number(16),
  VOZAZO_UNREAD_MAX: number(0.1),

  // The short way for drawn charts
  THIN_BUDGET_MS: number(12_000),
  THIN_ROCR: experiment,
  /** Nearer colours can't be told apart. */
  THIN_MINSEP: number(38),
  /** A cell takes the nearest colour up to this distance, if the next one is so much further. */
  THIN_TAKED: number(30),
  THIN_MG: number(6),
  THIN_INKMIN: number(0.008),
  THIN_RR_MAX: number(300),
  THIN_RR_MS: number(8000),
  THIN_RR_CONF: number(0.8),
};
