import { isCutShort } from '../shell/cut-short.ts';
import { hideLoading, setupLoadingTimeout, showLoading } from '../shell/loading.ts';
import { decodePicture, type Picture } from '../shell/picture.ts';

/**
 * Opens a picture file under the loading overlay and has it shown. Files that are no pictures are ignored. Nothing may
 * change before `show` is called: a damaged file leaves the old pattern as it was.
 */
export async function openPicture(
  file: File | null | undefined,
  text: string,
  show: (picture: Picture) => Promise<unknown>,
  failure = '图片加载失败，请换一张试试',
): Promise<void> {
  if (!file?.type.startsWith('image/')) return;
  showLoading(text);
  setupLoadingTimeout();
  try {
    if (isCutShort(new Uint8Array(await file.arrayBuffer()))) throw new Error('the file ends too early');
    await show(await decodePicture(file));
  } catch (error) {
    console.warn('[load]', error);
    alert(failure);
  } finally {
    hideLoading();
  }
}
