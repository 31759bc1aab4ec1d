import { expect, test, vi } from 'vitest';
import { eventually, inPage, openApp } from '../../shell/testing.ts';

const app = await openApp('notes');
const { find, press } = inPage(app);
const pictures = () => [...app.document.querySelectorAll<HTMLElement>('#xhsGrid button')];
const status = () => find('#xhsStatus').textContent;
const states = () => pictures().map(({ className }) => className);
const phone = (settings: object) =>
  fetch('/api/phone/notes/settings', { method: 'PATCH', body: JSON.stringify(settings) });

const bridge = app.RecognizeBridge as NonNullable<typeof app.RecognizeBridge>;
const readChart = vi
  .spyOn(bridge, 'uploadAndRecognizeOnDevice')
  .mockImplementation((_uri, _progress, result) => {
    app[result]?.({ ok: false, reason: 'locate_failed' } as never);
  });
vi.spyOn(app, 'alert').mockImplementation(() => {});

function openPage(): void {
  press('#hv2Perler');
  press('[data-source=xhs]');
}

test('the charts of a copied note are shown, and the chosen one is read', async () => {
  openPage();
  await eventually(() => expect(status()).toBe('「新手也能拼的小蘑菇」\n提取到 5 张图片，点一张转图纸'));
  await eventually(() => expect(states()).toEqual(Array(5).fill('shown')));
  const { src } = pictures()[1].querySelector('img') as HTMLImageElement;
  for (const _ of 'two taps') pictures()[1].click();
  await eventually(() => expect(readChart).toHaveBeenCalledOnce());
  expect(new URL(readChart.mock.calls[0][0], app.location.href).href).toBe(src);
  expect(find('#xhsPickPage').className).not.toContain('active');
});

test('pictures that did not arrive are tried again, and what holds no link says so', async () => {
  await phone({ failing: ['downloadImage'] });
  openPage();
  await eventually(() => expect(status()).toContain('5 张缩略图加载失败'));
  await phone({ failing: [], clipboard: '' });
  pictures()[0].click();
  await eventually(() => expect(states()).toEqual(['shown', ...Array(4).fill('failed')]));

  const extract = (shared: string) => {
    find<HTMLInputElement>('#xhsLinkInput').value = shared;
    press('#xhsGo');
  };
  extract('复制本条信息');
  expect([status(), pictures()]).toEqual(['没找到链接：请粘贴小红书「分享→复制链接」的内容', []]);
  extract('https://share.example/a/gone');
  await eventually(() => expect(status()).toContain('打开失败：'));
});
