import * as v from 'valibot';
import { byId } from './dom.ts';
import { parseRecord } from './storage.ts';

const VersionInfo = v.object({
  versionName: v.string(),
  versionCode: v.fallback(v.union([v.number(), v.string()]), ''),
});

/** Null in a plain browser. */
export const installedVersion = () =>
  parseRecord(window.AppVersionBridge?.getVersionInfo() ?? '', VersionInfo);

/** Names the installed app's version; in a plain browser the page's own words stay. */
export function startVersionLabels(): void {
  const info = installedVersion();
  if (!info?.versionCode) return;
  byId('appVersionLabel', HTMLElement).textContent = info.versionName;
  byId('heroVerLabel', HTMLElement).textContent = `v${info.versionName}`;
}
