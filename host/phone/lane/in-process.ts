/*
 * Joins the phone's reading engine to the native models and readers in one process. Sessions are
 * thin objects that carry a model's file name and pass each run to one shared set of models. The
 * returned function binds the box readers to its own picture at each call, so one reader can serve
 * many pictures.
 */
import type { FloatTensor, ModelSession } from '../../../lane/core/sessions.ts';
import type { PixelBox } from '../../../lane/image/pixel-box.ts';
import type { PixelImage } from '../../../lane/image/types.ts';
import { nodeHost } from '../../../lane/node/host.ts';
import { CHART_MODELS, PHONE_MODELS } from '../../../lane/page/models.ts';
import { createPhoneEngine } from '../../../lane/phone/engine.ts';
import type { LaneOptions, PhoneSessions } from '../../../lane/phone/options.ts';
import type { LaneAnswer } from '../../../lane/phone/result.ts';
import { NativeModels } from './native-models.ts';
import { detectBoxes, readBoxes } from './native-readers.ts';

const FILES = { ...PHONE_MODELS, ...CHART_MODELS };

/** The phone's engine over its native models and readers without any page between: for tests and benches. */
export function createPhoneReader(
  env: Record<string, string | undefined> = {},
  log: (line: string) => void = () => {},
): (picture: PixelImage, options?: LaneOptions) => Promise<LaneAnswer | null> {
  const models = new NativeModels(nodeHost.files?.folder ?? '');
  // The file name serves as the handle, by which the engine can tell readBoxes below which model
  // to use.
  const modelOf = (file: string): ModelSession => ({
    handle: file,
    run: (inputs: Record<string, FloatTensor>) => models.run(file, inputs),
    // A single crop takes the same way as a batch, and the first result is its text.
    runCtc: async (crop) => (await models.readCrops(file, crop))[0],
    runCtcBatch: (crops) => models.readCrops(file, crops),
  });
  // The caller's settings are spread last, so a test can override the default that stands before
  // them.
  const engine = createPhoneEngine({
    env: { LEG_CHIPGRID: '1', ...env },
    globals: {},
    now: () => performance.now(),
    log,
    openModel: async (path) => modelOf(path),
  });
  // Turns the table of roles and file names into one of roles and sessions. The keys are lost to
  // the type checker on the way, hence the cast at the end.
  const sessions = {
    ...Object.fromEntries(Object.entries(FILES).map(([role, file]) => [role, modelOf(file)])),
    ppDict: models.dictionary,
    ppRecPath: FILES.ppRec,
    ppRecNo: null,
    ppRecCpu: null,
  } as unknown as PhoneSessions;
  const boxOf = ({ x0, y0, x1, y1 }: PixelBox): [number, number, number, number] => [x0, y0, x1, y1];
  return (picture, options = {}) =>
    engine.recognizeVozazo(null, {
      ...picture,
      scale: 1,
      sessions,
      // Translates the engine's positional arguments into the named request of the readers. What
      // is absent, or zero, is left out of the request rather than passed on, so the reader's own
      // defaults hold; the batch argument isn't used.
      nativeReadBoxes: (boxes, handle, bilinear2x, _batch, textWidth, scales) =>
        readBoxes(models, picture, {
          boxes: boxes.map(boxOf),
          ...(handle && { handle }),
          ...(bilinear2x && { bilinear2x }),
          ...(textWidth && { textWidth }),
          ...(scales && { scales: [...scales] }),
        }),
      // Options follow after this, so a caller can replace the sessions or either reader as well.
      nativeDet: (box, T) => detectBoxes(models, picture, box, T),
      ...options,
    });
}
