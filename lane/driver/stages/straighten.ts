import { isTilted, straighten as turn } from '../../image/straighten.ts';
import { measureTilt } from '../../image/tilt.ts';
import type { RgbImage } from '../../image/types.ts';
import type { RunPicture } from '../state.ts';

/** Sets a photographed chart upright: cells can only be cut along lines that run level. Screenshots stay untouched. */
export function straighten(image: RgbImage, file: Uint8Array): RunPicture {
  const tilt = measureTilt(image);
  return isTilted(tilt, image)
    ? { ...image, file, tilt, rgb: turn(image, tilt).rgb }
    : { ...image, file, tilt: null };
}
