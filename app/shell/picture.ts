/** A decoded picture, ready to be drawn. */
export type Picture = ImageBitmap | HTMLImageElement | HTMLCanvasElement;

/** Decodes away from the page's thread. Rejects when the file holds no picture. */
export async function decodePicture(file: Blob): Promise<Picture> {
  try {
    return await createImageBitmap(file);
  } catch {
    // Vector pictures have no bitmap of their own; an image element draws them all the same.
    const image = new Image();
    const address = URL.createObjectURL(file);
    image.src = address;
    try {
      await image.decode();
      return image;
    } finally {
      URL.revokeObjectURL(address);
    }
  }
}

export function pictureSize(picture: Picture): { width: number; height: number } {
  return 'naturalWidth' in picture
    ? { width: picture.naturalWidth, height: picture.naturalHeight }
    : { width: picture.width, height: picture.height };
}

/** The picture itself, or a smaller copy where its long side has more than `longest` pixels. */
export async function atMost(picture: Picture, longest: number): Promise<Picture> {
  const { width, height } = pictureSize(picture);
  const shrink = longest / Math.max(width, height);
  if (shrink >= 1) return picture;
  return createImageBitmap(picture, {
    resizeWidth: Math.max(1, Math.round(width * shrink)),
    resizeHeight: Math.max(1, Math.round(height * shrink)),
    resizeQuality: 'high',
  });
}

/** A canvas of the given size whose pixels are read back often. */
export function readableCanvas(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('no 2D canvas');
  context.imageSmoothingEnabled = false;
  return context;
}

/** Null when the canvas holds a picture that may not be read back, or is too large. */
export function encodePicture(canvas: HTMLCanvasElement): string | null {
  try {
    const png = canvas.toDataURL('image/png');
    return png.startsWith('data:image/') ? png : null;
  } catch {
    return null;
  }
}

/** The same for any kind of picture, away from the page's thread. Rejects when there is none. */
export async function encodeAside(
  canvas: HTMLCanvasElement,
  type: string,
  quality?: number,
): Promise<string> {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, quality));
  if (!picture) throw new Error('the canvas gave no picture');
  const reader = new FileReader();
  reader.readAsDataURL(picture);
  await new Promise((resolve) => reader.addEventListener('loadend', resolve));
  if (reader.error) throw reader.error;
  return String(reader.result);
}

/** An XMLHttpRequest, because `fetch` refuses the addresses of local files; their answers carry the status 0. */
export function readLocalFile(uri: string): Promise<Blob | null> {
  return new Promise((resolve) => {
    const request = new XMLHttpRequest();
    request.onload = () => resolve(request.status === 0 || request.status < 300 ? request.response : null);
    request.onerror = () => resolve(null);
    try {
      request.open('GET', uri);
      request.responseType = 'blob';
      request.send();
    } catch {
      resolve(null);
    }
  });
}

/** The picture at an address, or null when there is none that can be shown. */
export async function loadPicture(address: string | null): Promise<HTMLImageElement | null> {
  if (!address) return null;
  const image = new Image();
  image.src = address;
  try {
    await image.decode();
    return image;
  } catch {
    return null;
  }
}

/**
 * Reads the rows of a picture from `top` up to but not including `bottom`, at most `tallest` at a time: a photo's pixels
 * as a whole take long to read and much memory.
 */
export function bandReader(picture: Picture, tallest: number): (top: number, bottom: number) => ImageData {
  const { width } = pictureSize(picture);
  const band = readableCanvas(width, tallest);
  return (top, bottom) => {
    band.clearRect(0, 0, width, bottom - top);
    band.drawImage(picture, 0, top, width, bottom - top, 0, 0, width, bottom - top);
    return band.getImageData(0, 0, width, bottom - top);
  };
}
