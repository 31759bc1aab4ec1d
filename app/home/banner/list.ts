import { type CommunityItem, fetchDetail } from '../../community/item.ts';
import { BANNERS_FILE } from '../../shell/cloud.ts';
import { fetchWithTimeout } from '../../shell/http.ts';
import { askShellForText } from '../../shell/native.ts';
import { readText, writeRecord } from '../../shell/storage.ts';

const CACHE = 'zqlt_banners_v1';
const MOST_BANNERS = 8;

/** Today's recommended patterns, in the makers' order; those that the library doesn't answer for are left out. */
export async function loadBanners(): Promise<CommunityItem[]> {
  const fetched = bannerList(await fetchList());
  if (fetched) writeRecord(CACHE, { items: fetched });
  const ids = patternIds(fetched ?? bannerList(readText(CACHE)) ?? []);
  const patterns = await Promise.all(ids.map(fetchDetail));
  return patterns.filter((pattern) => pattern !== null);
}

/** Through the native shell where there is one: a page opened from local files may not read remote ones. */
async function fetchList(): Promise<string | null> {
  const bridge = window.VezivBridge;
  try {
    if (bridge?.get) {
      const address = new URL(BANNERS_FILE, location.href).href;
      const text = await askShellForText('__bnNativeCb', (callback) => bridge.get?.(address, callback));
      return text?.startsWith('ERROR') ? null : text;
    }
    const reply = await fetchWithTimeout(BANNERS_FILE, 12_000, { cache: 'no-store' });
    return reply.ok ? await reply.text() : null;
  } catch {
    return null;
  }
}

/** The file's list, empty when it holds none; null when the text is no JSON. */
function bannerList(text: string | null): unknown[] | null {
  if (!text) return null;
  try {
    const file = Object(JSON.parse(text));
    return [file.items, file.banners].find(Array.isArray) ?? [];
  } catch {
    return null;
  }
}

function patternIds(list: unknown[]): string[] {
  return list
    .map((entry) => Object(entry).id ?? Object(entry)._id)
    .filter((id) => typeof id === 'number' || (typeof id === 'string' && id !== ''))
    .slice(0, MOST_BANNERS)
    .map(String);
}
