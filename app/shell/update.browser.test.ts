import { expect, test, vi } from 'vitest';
import markup from './feedback.html?raw';
import { services } from './services.ts';
import { startUpdate } from './update.ts';

const sheet = () => document.querySelector<HTMLElement>('#myOverlay.active')?.textContent ?? '';
const press = (label: string) =>
  [...document.querySelectorAll<HTMLElement>('#mySheet button')]
    .find((button) => button.textContent === label)
    ?.click();

test('a version put aside is offered again only on request, a mandatory one always', () => {
  localStorage.clear();
  document.body.innerHTML = markup;
  startUpdate();
  const offered = (versionCode: number, manual: boolean, forceUpdate = false) => {
    document.getElementById('myOverlay')?.classList.remove('active');
    window.OtaBridge = {
      check: () => window.__onOtaCheck?.({ hasUpdate: true, versionCode, forceUpdate, changelog: '<i>' }),
      downloadAndInstall: vi.fn(),
    };
    services.checkOtaUpdate?.(manual);
    return sheet().includes(`v1.0 (${versionCode})`) && sheet().includes('<i>');
  };
  expect(offered(512, false)).toBe(true);
  press('暂不');
  expect(sheet()).toBe('');
  expect([offered(512, false), offered(513, false), offered(512, true)]).toEqual([false, true, true]);
  expect(offered(512, false, true)).toBe(true);
  expect(sheet()).not.toContain('暂不');
});

test('one download at a time, and another after it failed', () => {
  press('立即下载安装');
  const install = vi.mocked(window.OtaBridge?.downloadAndInstall);
  window.__onOtaDownload?.({ type: 'progress', pct: 40 });
  expect(sheet()).toContain('下载中 40%');
  services.checkOtaUpdate?.(true);
  press('立即下载安装');
  expect(install).toHaveBeenCalledTimes(1);
  window.__onOtaDownload?.(undefined);
  press('立即下载安装');
  expect(install).toHaveBeenCalledTimes(2);
  window.__onOtaDownload?.({ type: 'error', msg: '校验失败' });
  expect(sheet()).toContain('更新失败：校验失败');
});
