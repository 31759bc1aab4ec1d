/** How a switch's text is understood; undefined when the host doesn't set it. */
type Form<Value> = (text: string | undefined) => Value;

/** On unless "0". */
const kill: Form<boolean> = (text) => text !== '0';
/** On unless "off". */
const unlessOff: Form<boolean> = (text) => text !== 'off';
/** Off unless "1". */
const experiment: Form<boolean> = (text) => text === '1';
/** On with any text, "0" included. */
const presence: Form<boolean> = (text) => Boolean(text);
/** A text that is no number becomes not-a-number, and every comparison with it fails. */
const number =
  (fallback: number): Form<number> =>
  (text) =>
    text ? Number(text) : fallback;
/** Like `number`, but an empty text counts as 0. */
const numberIfSet =
  (fallback: number): Form<number> =>
  (text) =>
    text === undefined ? fallback : Number(text);
/** A whole number from 1 on: with anything else, work done in batches would never end. */
const count =
  (fallback: number): Form<number> =>
  (text) =>
    Number.isInteger(Number(text)) && Number(text) > 0 ? Number(text) : fallback;
const text =
  (fallback: string): Form<string> =>
  (value) =>
    value || fallback;
/** Numbers separated by commas. */
const numbers: Form<number[]> = (text) => (text ? text.split(',').map(Number) : []);

/** A file's name, or null when "off". */
const fileUnlessOff =
  (fallback: string): Form<string | null> =>
  (value) =>
    value === 'off' ? null : value || fallback;

/** Two thresholds as "0.15:0.10", or null for "0". */
const pairUnlessOff =
  (first: number, second: number): Form<[number, number] | null> =>
  (text) => {
    if (text === '0') return null;
    const parts = /^([\d.]+):([\d.]+)$/.exec(text ?? '');
    return parts ? [Number(parts[1]), Number(parts[2])] : [first, second];
  };

/** Every switch of the engine, how it is tested and what holds when it is not set. */
export const SWITCHES = {
  HF_DBG: presence,

  // Read once, when the engine starts.
  MAX_LONG_EDGE: number(3000),
  CARB_CACHE_MAX: numberIfSet(40000),
  LEG_FAM_DE: number(8),
  LEG_FAM_MODE: text('near'),
  LEG_FAM_METRIC: text('lab'),

  // Decoding
  JPEG_MAX_MEM_MB: number(512),
  DOWNSCALE_AREA: text('auto'),
  USE_SHARP: presence,

  // Model files, read while the models are loaded
  GRID_MODEL: text('gridnet_v5.onnx'),
  BOUND_MODEL: text('boundary_v5.onnx'),
  CELL_MODEL: text('cellcnn_v32smf_full.onnx'),
  LEGEND_MODEL: text('cellcnn_lgfull2.onnx'),
  LEGEND_NEW_MODEL: text('cellcnn_lgnewfont.onnx'),
  APP_QTY_MODEL: text(''),
  APPSTYLE_QTY_MODEL: fileUnlessOff('cellcnn_qtyft_r3.onnx'),
  QTY_P_MODEL: fileUnlessOff('cellcnn_qtyft_r4c.onnx'),
  STRIP_MODEL: text('cellcnn_strip15.onnx'),
  CELL_MODEL2: text('cellcnn_ft9b_3.onnx'),
  CELL_MODEL2X: text('cellcnn_ft9h.onnx'),
  CELL_FONT_MODEL: text('cellcnn_fontfix2_full.onnx'),
  CELL_MODEL_HI: text('cellcnn_hi64v5b_full.onnx'),
  STRIP64_MODEL: text('cellcnn_strip64v7g_full.onnx'),
  CHIP_DIGIT_MODEL: text('cellcnn_chipdigit_v2.onnx'),
  CHIP_DIGIT221_MODEL: text('cellcnn_chipdigit_v3.onnx'),
  CHIP_DIGIT_TEXT_MODEL: text('cellcnn_chipdigit_v4.onnx'),
  CHIP_QTY64_MODEL: text('cellcnn_chipqty64.onnx'),
  BCDET_MODEL: text('bcdetv1.onnx'),
  PPDGEO_MODEL: text('lines_tiny6.onnx'),
  PP_DET_MODEL: text('ppocrv4_det_infer.onnx'),
  PP_REC_MODEL: text('ppocrv4_rec_infer.onnx'),
  PP_DICT_NAME: text('ppocrv4_dict.txt'),
  PP_MODEL_DIR: text(''),

  // Stages that a model belongs to
  COLCALIB: kill,
  FONT_ROUTE: kill,
  REREAD64: kill,
  LEG_STRIP64: kill,
  CHIP_QTY64: kill,
  BEAD_GRID: kill,
  LEGQTY_PP: experiment,
  CELL_PP_REREAD: experiment,
  THIN_LANE: experiment,

  // Choosing the model that reads a chart's cells
  CELL_ROUTE: text('flip'),
  CHIP_ROUTE: kill,
  CELL_ROUTE_D: number(0.3),
  CELL_ROUTE_F: number(0.14),
  CELL_ROUTE_ZONE: pairUnlessOff(0.15, 0.1),
  FONT_ROUTE_D: number(0.3),
  FONT_ROUTE_F: number(0.14),
  FONT_ROUTE_MIRROR: kill,
  FONT_ROUTE_MR: number(0.85),
  FONT_ROUTE_ANCHOR: kill,
  FONT_ROUTE_AS: number(2),
  FONT_ROUTE_AF: number(5),
  FONT_ROUTE_AO: number(0.6),
  FONT_ROUTE_AM: number(0.3),

  // Reading cells
  INK_GATE: presence,
  CONSTRAINT_DECODE: unlessOff,
  BLANK_RESCUE: kill,
  BLANK_RESCUE_P: number(0.8),
  CELL_CHUNK: count(512),
  BLANK_TH: number(0.5),
  WM_BLANK_TH: number(0.5),
  WM_INK_GUARD: experiment,
  WM_INK_GUARD_TH: number(30),
  WM_STROKEFIX: experiment,
  REREAD_GLO: number(1),
  REREAD_HI: number(3),
  REREAD_CHUNK: count(64),
  REREAD_MAX: number(4000),
  REREAD_MS: number(4500),
  CELL_VETO: kill,
  CELL_VETO_MODEL: text('cellcnn_grid101v1_full.onnx'),
  CELL_VETO_GLO: number(2),
  CELL_VETO_P: number(0.9),
  CELL_VETO_CHUNK: count(256),
  CDEC_MERGE: kill,
  BG_PURGE: kill,
  EDGE_PURGE: kill,
  EDGE_PURGE_DE: number(18),
  CONSENSUS: unlessOff,
  CONS_MIN_CODES: number(45),
  CONS_FRAG_RATIO: number(0.045),
  CONS_DIST: number(32),
  CONS_MIN_N: number(8),

  // A whole run
  FS_RETRY_OFF: presence,
  SIZE_CAP_CELLS: number(20000),
  CELL_FLIP: experiment,
  WM_GATE: unlessOff,
  WM_PAPER_LUM: number(120),
  WM_PAPER_DEV: number(60),
  WM_PAPER_SAT: number(18),
  WM_PAPER_P10: number(60),
  WM_PAPER_INK: number(0.85),

  // Reading glyphs and legends
  LEG_FAM_GATE: experiment,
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

  // Finding the lattice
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
  RULER_GEOFIX: kill,
  RULER_OCR: experiment,
} as const satisfies Record<string, Form<unknown>>;

export type SwitchName = keyof typeof SWITCHES;

/** Reads a switch at the moment of the call. */
export type Setting = <Name extends SwitchName>(name: Name) => ReturnType<(typeof SWITCHES)[Name]>;

export function settingsOf(env: Record<string, string | undefined>): Setting {
  return ((name: SwitchName) => SWITCHES[name](env[name])) as Setting;
}
