import { beforeEach, expect, test, vi } from 'vitest';
import { albumPickAsFile, startAlbumPicker } from './album-picker.ts';
import { eventually, openApp } from './testing.ts';

const phone = (settings: object) =>
  fetch('/api/phone/picker/settings', { method: 'PATCH', body: JSON.stringify(settings) });

const app = await openApp('picker');
const alerted = vi.spyOn(app, 'alert').mockImplementation(() => {});
const pick = () => new Promise<string | null>((resolve) => app.openAlbumPicker?.(resolve));
const choose = (choice: string) =>
  eventually(() => (app.document.querySelector(`#phoneAlbum ${choice}`) as HTMLElement).click());

beforeEach(async () => {
  alerted.mockClear();
  await phone({ albumPermission: true, failing: [] });
});

test('two taps open one album, and whoever asked last gets its picture', async () => {
  const opened = vi.spyOn(app.RecognizePick as NonNullable<typeof app.RecognizePick>, 'pickImage');
  const first = vi.fn();
  app.openAlbumPicker?.(first);
  const second = pick();
  await choose('[alt="cat.jpg"]');
  expect(await second).toMatch(/cat\.jpg$/);
  expect(first).not.toHaveBeenCalled();
  expect(opened).toHaveBeenCalledOnce();
  expect(alerted).not.toHaveBeenCalled();
});

test('who asks while a picture is being copied gets one of their own', async () => {
  const album = app.AlbumBridge as NonNullable<typeof app.AlbumBridge>;
  const copying = vi.spyOn(album, 'cacheImage').mockImplementationOnce(() => {});
  const first = vi.fn();
  app.openAlbumPicker?.(first);
  await choose('[alt="cat.jpg"]');
  const [uri, copied] = await eventually(() => copying.mock.lastCall ?? expect.fail());
  const second = pick();
  (app[copied] as (uri: string) => void)(uri);
  await choose('[alt="fruit.jpg"]');
  expect(await second).toMatch(/fruit\.jpg$/);
  expect(first).not.toHaveBeenCalled();
});

test('a picture that arrives late does not follow the user to another page', async () => {
  const album = app.AlbumBridge as NonNullable<typeof app.AlbumBridge>;
  const copying = vi
    .spyOn(album, 'cacheImage')
    .mockClear()
    .mockImplementationOnce(() => {});
  const press = (selector: string) => (app.document.querySelector(selector) as HTMLElement).click();
  press('#photoUploadPanel');
  press('#phChooseBtn');
  await choose('[alt="cat.jpg"]');
  const [uri, copied] = await eventually(() => copying.mock.lastCall ?? expect.fail());
  press('#photoPageBack');
  (app[copied] as (uri: string) => void)(uri);
  await new Promise((resolve) => setTimeout(resolve, 1000)); // it would have come up by then
  expect(app.document.body.className).not.toContain('has-canvas');
});

test.each([
  ['cancelled', {}, 'button', null],
  ['refused', { albumPermission: false }, null, '未获得相册权限\n请在系统设置中允许访问「照片与视频」后重试'],
  ['not copied', { failing: ['cacheImage'] }, '[alt="cat.jpg"]', '图片加载失败，请换一张试试'],
])('a pick that is %s ends without a picture', async (_case, settings, choice, message) => {
  await phone(settings);
  const picked = pick();
  if (choice) await choose(choice);
  expect(await picked).toBeNull();
  expect(alerted.mock.calls.flat()).toEqual(message ? [message] : []);
});

test('a picked address becomes a picture file', async () => {
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  startAlbumPicker();
  const read = (uri: string) => {
    window.openAlbumPicker = (onPicked) => onPicked(uri);
    return new Promise<string>((resolve) =>
      albumPickAsFile((file) => resolve(file ? `${file.name} ${file.type}` : 'nothing')),
    );
  };
  expect(await read('/icon.svg?.PNG')).toBe('album.png image/png');
  expect(await read('/icon.svg?.heic')).toBe('album.jpg image/jpeg');
  expect(alert).not.toHaveBeenCalled();
  expect(await read('/api/phone/album/missing.png')).toBe('nothing');
  expect(alert).toHaveBeenCalledWith('图片读取失败，请重试');
});
