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

/** Reads codes in cells far better than a model of any text; a phone without it reads them by that. */
export const CELL_MODEL = 'cellcnn_v32smf_full.onnx';
