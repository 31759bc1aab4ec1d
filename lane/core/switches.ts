import { experiment, fileUnlessOff, kill, presence, text } from './switch-forms.ts';

/** The engine as a whole, and its models. */
export const CORE_SWITCHES = {
  HF_DBG: presence,

  // Model files, read while the models are loaded
  GRID_MODEL: text('gridnet_v5.onnx'),
  BOUND_MODEL: text('boundary_v5.onnx'),
  CELL_MODEL: text('cellcnn_v32smf_full.onnx'),
  LEGEND_MODEL: text('cellcnn_lgfull2.onnx'),
  LEGEND_NEW_MODEL: text('cellcnn_lgnewfont.onnx'),
  LEGEND_LINE_MODEL: text('legend_line_v1.onnx'),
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
};
