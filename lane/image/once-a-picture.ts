import type { PixelImage } from './types.ts';

/** Several steps look at the same picture one after the other: what they all ask of it is worked out once. */
export function onceAPicture<Found>(work: (image: PixelImage) => Found): (image: PixelImage) => Found {
  const known = new WeakMap<Uint8Array, Found>();
  return (image) => {
    const found = known.get(image.rgb) ?? work(image);
    known.set(image.rgb, found);
    return found;
  };
}
