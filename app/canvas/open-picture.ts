import { isCutShort } from '../shell/cut-short.ts';
import { hideLoading, setupLoadingTimeout, showLoading } from '../shell/loading.ts';
import { decodePicture, type Picture } from '../shell/picture.ts';

let latestOpening = 0;

/**
 * Opens a picture file under the loading overlay. Files that are no pictures are ignored. `prepare` changes nothing yet
 * and answers what shows the picture: a damaged file, or the back key, leaves the old pattern as it was.
 */
export async function openPicture(
  file: File | null | undefined,
  text: string,
  prepare: (picture: Picture, isLeft: () => boolean) => Promise<(() => unknown) | null>,
  failure = '图片加载失败，请换一张试试',
): Promise<void> {
  if (!file?.type.startsWith('image/')) return;
  const opening = ++latestOpening;
  const isLeft = () => opening !== latestOpening;
  showLoading(text, () => latestOpening++);
  setupLoadingTimeout();
  try {
    if (isCutShort(new Uint8Array(await file.arrayBuffer()))) throw new Error('the file ends too early');
    const show = await prepare(await decodePicture(file), isLeft);
    if (!isLeft()) await show?.();
  } catch (error) {
    console.warn('[load]', error);
    if (!isLeft()) alert(failure);
  } finally {
    if (!isLeft()) hideLoading();
  }
}
