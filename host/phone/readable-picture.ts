import { frameOf } from '../../lane/image/jpeg-frame.ts';

/** The engine knows plain JPEG and PNG only, while albums hold WebP, palettes and clear grounds: those go as they look. */
export async function readable(picture: Blob): Promise<Blob> {
  if ((await isPlainJpeg(picture)) || (await isPlainPng(picture))) return picture;
  const shown = await createImageBitmap(picture).catch(() => null);
  if (!shown) return picture;
  const canvas = new OffscreenCanvas(shown.width, shown.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, shown.width, shown.height);
  context.drawImage(shown, 0, 0);
  return canvas.convertToBlob();
}

/** Files for a print shop have the colours of its inks. */
async function isPlainJpeg(picture: Blob): Promise<boolean> {
  if (picture.type !== 'image/jpeg') return false;
  try {
    return frameOf(new Uint8Array(await picture.arrayBuffer())).channels < 4;
  } catch {
    // What is wrong with it the engine says.
    return true;
  }
}

/** Three channels of eight bits, without interlacing. */
async function isPlainPng(picture: Blob): Promise<boolean> {
  if (picture.type !== 'image/png') return false;
  const [depth, colourType, , , interlaced] = new Uint8Array(await picture.slice(24, 29).arrayBuffer());
  return depth === 8 && colourType === 2 && interlaced === 0;
}
