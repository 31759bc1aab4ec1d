import { experiment, kill, number, numberIfSet, numbers, presence, text } from '../core/switch-forms.ts';

/** Finding the lattice. */
export const LATTICE_SWITCHES = {
  GRID_V2_OFF: presence,
  LOC_FORCE_GEOM: numbers,
  STRIP_RESCUE_OFF: presence,
  GRID_ASPECT: kill,
  GRID_ASPECT_FIT: number(0.8),
  LOC_POSPHASE: experiment,
  BOUND_HEUR: presence,
  TRIM_T: number(5),
  FILL_STEP: number(0),
  SPARSE_TOP_OFF: presence,
  SPARSE_SIDE_OFF: presence,
  SPARSE_R_RELAX: number(0),
  SPARSE_R_T: number(0.75),
  RETRIM_OFF: presence,
  EDGE_DBG: presence,
  GRIDCROP_OFF: presence,
  GRIDCROP_CONF: number(0.9),
  GRIDCROP_CONF_LO: number(0.75),
  GRIDCROP_AREA: number(0.55),
  GRIDCROP_LINE_T: number(0.1),
  GRIDCROP_BLANK_RUN: numberIfSet(2),
  GRIDCROP_EXPORT: experiment,
  GRIDCROP_DIR: text('gridcrop'),
  GRIDCROP_ID: text('chart'),
  LINE_REFINE_OFF: presence,
  LINE_EXT: presence,
  GRID_PITCH2X: kill,

  // Finding it by the beads themselves; BEAD_GRID says whether
  BCDET_TILE: number(768),
  /** A doubtful pitch is checked from this one on. */
  BEAD_SUSPECT_PITCH: number(0),
  BEAD_HEALTH_SKIP: kill,
  BEAD_HEALTH_MIN: number(0.45),
  BEAD_ETOP: experiment,

  // Moving it to where its cells' codes stand; COLCALIB says whether columns are
  ROWCALIB_OFF: experiment,
  OYCALIB_OFF: experiment,
};
