import * as v from 'valibot';
import { GUIDE_FILE } from '../../shell/cloud.ts';
import { fetchWithTimeout } from '../../shell/http.ts';
import { listOf } from '../../shell/lenient.ts';
import { parseRecord, readText, writeText } from '../../shell/storage.ts';

const CACHE = 'zqlt_guide_cache_v1';

const text = v.fallback(v.string(), '');

/** A heading ("h"), a picture ("img") or a paragraph. */
const Block = v.object({ t: text, x: text, src: text });
const Module = v.object({ id: v.string(), title: text, sub: text, blocks: v.fallback(listOf(Block), []) });
const Guide = v.object({ modules: listOf(Module) });

export type GuideBlock = v.InferOutput<typeof Block>;
export type GuideModule = v.InferOutput<typeof Module>;

export function knownGuide(): GuideModule[] {
  return parseRecord(readText(CACHE) ?? '', Guide)?.modules ?? BUILT_IN;
}

/** The makers' present guide, kept for the next time; null when it can't be had. */
export async function fetchGuide(): Promise<GuideModule[] | null> {
  try {
    const reply = await fetchWithTimeout(GUIDE_FILE, 5000);
    const file = reply.ok ? await reply.text() : '';
    const guide = parseRecord(file, Guide);
    if (!guide) return null;
    writeText(CACHE, file);
    return guide.modules;
  } catch {
    return null;
  }
}

const introduce = (id: string, title: string, sub: string, purpose: string): GuideModule => ({
  id,
  title,
  sub,
  blocks: [
    { t: 'h', x: '功能简介', src: '' },
    { t: 'p', x: purpose, src: '' },
  ],
});

const BUILT_IN = [
  introduce('perler', '拼豆模式', '一格对一格拼', '把拼豆图纸的图片读成格子，跟着一格一格地拼。'),
  introduce('pixel', '图片像素化', '图片转像素稿', '把任意图片变成像素图纸，格数和颜色数都由你决定。'),
  introduce('shufa', '书法临摹', '字帖生成', '输入文字生成字帖，投影到纸上就能照着临摹。'),
  introduce('huahua', '画画模式', '滤镜线稿', '把照片变成线稿，投影到纸上照着描画。'),
  introduce('gezi', '辅助格子', '练字 / 画画辅助网格', '在画面上叠加辅助网格，帮你找准位置和比例。'),
  introduce('depot', '豆仓', '珠子库存管理', '按颜色记录豆子的库存，支持多个仓库、补货和出库。'),
  introduce('touying', '投影同屏', '连接投影机同屏', '扫描投影机的二维码或手动连接，把画面显示到投影机上。'),
];
