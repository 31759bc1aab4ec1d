import type { PhoneSessions } from '../phone/options.ts';

/** The models that a phone reads charts with, by what they are for. */
export const PHONE_MODELS = {
  grid: 'gridnet_v5.onnx',
  gridOld: 'gridnet_v3.onnx',
  bound: 'boundary_v5.onnx',
  gridcrop: 'gridcrop_v1.onnx',
  chipDigitText: 'cellcnn_chipdigit_v4.onnx',
  ppDet: 'ppocrv6_det_infer.onnx',
  ppRec: 'ppocrv6_rec_infer.onnx',
  linesGeo: 'lines_tiny6.onnx',
} satisfies Partial<Record<keyof PhoneSessions, string>>;

/**
 * Small models that read codes in cells and the lines of a key far quicker and better than the reader of any text can. A
 * phone without them does with that one.
 */
export const CHART_MODELS = {
  cell: 'cellcnn_v32smf_full.onnx',
  legendLine: 'legend_line_v1.onnx',
} satisfies Partial<Record<keyof PhoneSessions, string>>;
