import * as v from 'valibot';
import { isEditing } from './body-state.ts';
import { SECOND_TAP_MS } from './dom.ts';
import { answerNative, askShell, askShellForText } from './native.ts';
import { readLocalFile } from './picture.ts';

/** Takes the address of a picture that the app can read, or null when none was picked. */
type OnPicked = (uri: string | null) => void;

/** A phone shows one album at a time: whoever asks next takes its answer over, and the earlier caller hears nothing. */
let onPickedFile: OnPicked | null = null;
/** When the phone's picker was opened; long ago once it has answered. */
let openedAt = Number.NEGATIVE_INFINITY;

const UNREADABLE = '图片加载失败，请换一张试试';

function finishPicking(uri: string | null): void {
  const onPicked = onPickedFile;
  onPickedFile = null;
  onPicked?.(uri);
}

function failPicking(message: string): void {
  alert(message);
  finishPicking(null);
}

async function openAlbumPicker(onPicked: OnPicked): Promise<void> {
  const tappedAt = performance.now();
  onPickedFile = onPicked;
  const album = window.AlbumBridge;
  if (!album) return failPicking('当前环境不支持相册选择');
  const isPermitted =
    album.hasPermission() ||
    (await askShell('__apPerm', v.boolean(), (answer) => album.requestPermission(answer)));
  if (!isPermitted) return failPicking('未获得相册权限\n请在系统设置中允许访问「照片与视频」后重试');
  const picker = window.RecognizePick;
  if (!picker) return failPicking('当前环境不支持系统选图');

  // The second of two taps would open another picker over the first.
  if (tappedAt - openedAt < SECOND_TAP_MS) return;
  openedAt = performance.now();
  const uri = await askShellForText('__apSysPick', (answer) => picker.pickImage(answer));
  openedAt = Number.NEGATIVE_INFINITY;
  const asker = onPickedFile;
  window.RecognizeBridge?.markRecognitionTiming?.('albumJs');
  if (!uri) return finishPicking(null);
  // The album's own addresses can't be read by the page, so the shell first copies the picture for the app.
  const copy = await askShellForText('__apCache', (answer) => album.cacheImage(uri, answer));
  window.RecognizeBridge?.markRecognitionTiming?.('albumCachedJs');
  // Who asked meanwhile waits for another picture.
  if (asker !== onPickedFile) return;
  if (copy) finishPicking(copy);
  else failPicking(UNREADABLE);
}

/** The pages that are open, and whether a picture is being edited. */
const whereabouts = (): string =>
  [isEditing(), ...Array.from(document.querySelectorAll('main.active'), ({ id }) => id)].join();

/**
 * Picks a picture from the phone's album as a file, with its address for requests that the native shell makes itself.
 * Null when none was picked, when it can't be read, or when it took so long that the user has gone to another page.
 */
export function albumPickAsFile(onFile: (file: File | null, uri: string | null) => void): void {
  const place = whereabouts();
  window.openAlbumPicker?.(async (uri) => {
    const file = uri ? await uriToFile(uri) : null;
    if (whereabouts() !== place) return onFile(null, null);
    if (uri && !file) alert('图片读取失败，请重试');
    onFile(file, file && uri);
  });
}

const PICTURE_ENDINGS = ['png', 'jpg', 'jpeg', 'webp', 'gif'];

async function uriToFile(uri: string): Promise<File | null> {
  const bytes = await readLocalFile(uri);
  if (!bytes) return null;
  const ending = uri.split('.').pop()?.toLowerCase() ?? '';
  const extension = PICTURE_ENDINGS.includes(ending) ? ending : 'jpg';
  return new File([bytes], `album.${extension}`, {
    type: `image/${extension === 'jpg' ? 'jpeg' : extension}`,
  });
}

export function startAlbumPicker(): void {
  answerNative('openAlbumPicker', (onPicked) => {
    openAlbumPicker(onPicked).catch(() => failPicking(UNREADABLE));
  });
}
