/*
 * Does the native work for a chart reading that runs in a page: it decodes the picture, runs
 * models and answers the readers. One picture is held at a time, so writeRgba has to come before
 * any reader, and boxes refer to the picture it decoded last. The readers use its RGB form, while
 * the page fetches the RGBA copy. Large tensors go through the exchange files, which the models
 * share.
 */
import { createHash } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import { createContext } from '../../../lane/core/context.ts';
import { decodeImage } from '../../../lane/image/decode.ts';
import type { PixelImage } from '../../../lane/image/types.ts';
import { uploadHost } from '../../../lane/node/host.ts';
import type { Region } from '../../../lane/text/detect.ts';
import { ExchangeFiles } from './exchange-files.ts';
import { NativeModels, type Task } from './native-models.ts';
import { type BoxRequest, detectBoxes, readBoxes, readTexts } from './native-readers.ts';

const MODELS = fileURLToPath(new URL('../../../lane/models', import.meta.url));

/** What a phone's native side does for the reading that runs in its pages: pixels, models and readers. */
export class LaneHost {
  readonly files = new ExchangeFiles();
  /**
   * The models get the same exchange as the field above, which therefore has to be initialised
   * first.
   */
  readonly #models = new NativeModels(MODELS, this.files);
  /** The picture that is read, for the readers and as the lane's page gets it. */
  #raster: PixelImage = { rgb: new Uint8Array(), w: 0, h: 0 };
  workingPicture: Uint8Array<ArrayBuffer> = new Uint8Array();

  runTask(task: Task): Promise<object> {
    return this.#models.runTask(task);
  }

  /** Decodes a picture for the lane and its readers. */
  async writeRgba(picture: Uint8Array): Promise<object> {
    const start = performance.now();
    // The scale is split off here, as the raster is kept without it. It serves below to find the
    // source's size: 1000 pixels at a scale of 0.5 came from 2000.
    const { scale, ...raster } = await decodeImage(createContext(uploadHost), picture);
    const decoded = performance.now();
    const rgba = withAlpha(raster);
    // Both forms are replaced together, with no wait between, so they show the same picture. A
    // picture that can't be decoded throws earlier and leaves the last one in place.
    this.#raster = raster;
    this.workingPicture = rgba;
    return {
      w: raster.w,
      h: raster.h,
      bytes: rgba.length,
      byteOrder: 'RGBA',
      decodeMs: decoded - start,
      writeMs: performance.now() - decoded,
      sha256Prefix12: createHash('sha256').update(rgba).digest('hex').slice(0, 12),
      sourceWidth: Math.round(raster.w / scale),
      sourceHeight: Math.round(raster.h / scale),
    };
  }

  /**
   * The raster is picked up when the call starts. A later picture replaces the object instead of
   * changing it, so a reading under way keeps its own.
   */
  async laneRead(request: BoxRequest): Promise<object> {
    return { results: await readBoxes(this.#models, this.#raster, request) };
  }

  async laneDet({ box, T }: { box: Region; T: number }): Promise<object> {
    return { boxes: await detectBoxes(this.#models, this.#raster, box, T) };
  }

  async visionOcr({ box, scale }: { box: Region; scale: number }): Promise<object> {
    return { tokens: await readTexts(this.#models, this.#raster, box, scale) };
  }
}

function withAlpha({ rgb, w, h }: PixelImage): Uint8Array<ArrayBuffer> {
  // Filling with 255 first makes each pixel opaque, as the loop writes only three of its four
  // bytes: pixel 2 goes from bytes 6–8 to 8–10, and byte 11 stays 255.
  const rgba = new Uint8Array(w * h * 4).fill(255);
  for (let from = 0, to = 0; from < rgb.length; from += 3, to += 4) {
    rgba[to] = rgb[from];
    rgba[to + 1] = rgb[from + 1];
    rgba[to + 2] = rgb[from + 2];
  }
  return rgba;
}
