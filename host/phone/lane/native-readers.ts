import type { OcrRead } from '../../../lane/core/sessions.ts';
import type { PixelBox } from '../../../lane/image/pixel-box.ts';
import type { PixelImage } from '../../../lane/image/types.ts';
import { boundedShortSide, detectText, type Region } from '../../../lane/text/detect.ts';
import { enlargedCrop, fillTextInput, textWidth } from '../../../lane/text/read.ts';
import type { NativeModels } from './native-models.ts';

const DETECTOR = 'ppocrv6_det_infer.onnx';
const READER = 'ppocrv6_rec_infer.onnx';
const [ROWS, COLUMNS] = [48, 320];
const AT_ONCE = 64;

export interface BoxRequest {
  boxes: [number, number, number, number][];
  handle?: string;
  bilinear2x?: boolean;
  textWidth?: number;
  scales?: number[];
}

/** Reads boxes of the working picture. */
export async function readBoxes(
  models: NativeModels,
  image: PixelImage,
  { boxes, handle, bilinear2x = false, textWidth: widest = COLUMNS, scales }: BoxRequest,
): Promise<OcrRead[]> {
  const { w, h } = image;
  const crops = boxes.map(([x0, y0, x1, y1], i) => {
    const box: PixelBox = {
      x0: Math.max(0, Math.min(x0, w - 1)),
      y0: Math.max(0, Math.min(y0, h - 1)),
      x1: Math.max(0, Math.min(x1, w - 1)),
      y1: Math.max(0, Math.min(y1, h - 1)),
    };
    const crop = enlargedCrop(image, box, scales?.[i] || bilinear2x);
    return { ...crop, i, columns: Math.min(widest, textWidth(crop.box)) };
  });
  const reads: OcrRead[] = [];
  // Crops of about one width run together: a model works as long on what lies beside a text as on the text.
  crops.sort((a, b) => a.columns - b.columns);
  for (let start = 0; start < crops.length; start += AT_ONCE) {
    const part = crops.slice(start, start + AT_ONCE);
    const columns = 8 * Math.ceil(part[part.length - 1].columns / 8);
    const size = 3 * ROWS * columns;
    const data = new Float32Array(part.length * size);
    for (const [at, crop] of part.entries()) fillTextInput(crop, data, at * size, columns);
    const texts = await models.readCrops(handle || READER, { data, dims: [part.length, 3, ROWS, columns] });
    for (const [at, { i }] of part.entries()) reads[i] = texts[at];
  }
  return reads;
}

/** Finds texts in a part of the working picture; boxes count from that part's corner. */
export async function detectBoxes(
  models: NativeModels,
  image: PixelImage,
  box: Region,
  T: number,
): Promise<Region[]> {
  const detector = { run: (inputs: Parameters<NativeModels['run']>[1]) => models.run(DETECTOR, inputs) };
  const found = await detectText(detector, image, box, T);
  return found.map(({ x0, y0, x1, y1 }): Region => [x0, y0, x1, y1]);
}

/** Finds and reads the texts of a part of the working picture, as a phone's system does. */
export async function readTexts(models: NativeModels, image: PixelImage, box: Region, scale: number) {
  const [left, top, right, bottom] = box;
  const [w, h] = [right - left, bottom - top];
  const shortSide = boundedShortSide(w, h, Math.round(scale * Math.min(w, h)));
  const boxes = (await detectBoxes(models, image, box, shortSide)).map(
    ([x0, y0, x1, y1]): [number, number, number, number] => [x0 + left, y0 + top, x1 + left, y1 + top],
  );
  const reads = await readBoxes(models, image, { boxes });
  return boxes.map((found, i) => [...found, reads[i].text, reads[i].conf]);
}
