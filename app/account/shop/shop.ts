/*
 * Fills the shop grid with cards, one per product. The list is fetched as JSON and checked against
 * a schema; if that fails, the built-in items take its place, so the rendering gets at least one
 * item. A card's button copies its link and tells the user how that went.
 */
import { html, render } from 'lit-html';
import * as v from 'valibot';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { copyToClipboard } from '../copy.ts';

/**
 * A missing or non-string field becomes an empty string instead of failing the whole list. A price
 * given as the number 19.9, say, ends up empty and isn't shown.
 */
const text = v.fallback(v.string(), '');
const ShopItem = v.object({
  name: text,
  title: text,
  price: text,
  emoji: text,
  img: text,
  tag: text,
  link: text,
  desc: text,
  platform: text,
});
type ShopItem = v.InferOutput<typeof ShopItem>;

/**
 * An empty list fails the check, and readShopList then answers with BUILT_IN.
 */
const ShopList = v.object({ items: v.pipe(v.array(ShopItem), v.minLength(1)) });

/** Shown where the list beside the page can't be read. */
const BUILT_IN = [
  { name: '拼豆基础板 29×29 大号', price: '19.9', emoji: '🟦', tag: '入门必入' },
  { name: '拼豆收纳盒 多格分装', price: '25.0', emoji: '🧺', tag: '整理神器' },
  { name: '拼豆熨烫机 专用压烫', price: '49.0', emoji: '🔥', tag: '成品定型' },
  { name: '马卡龙色系拼豆 1000粒', price: '35.0', emoji: '🌈', tag: '高颜值' },
  { name: '卡通图纸套装 30款', price: '15.9', emoji: '📐', tag: '临摹素材' },
  { name: '拼豆展示相框 亚克力', price: '22.0', emoji: '🖼️', tag: '成品装裱' },
].map((item) => v.parse(ShopItem, item));

async function readShopList(): Promise<ShopItem[]> {
  // Browsers let a page from local files read none beside it.
  if (location.protocol === 'file:') return BUILT_IN;
  try {
    const reply = await fetch('veziv.json');
    // fetch doesn't reject on an HTTP error status, so `ok` is tested. Broken JSON and a failed
    // check throw into the catch below.
    return reply.ok ? v.parse(ShopList, await reply.json()).items : BUILT_IN;
  } catch {
    return BUILT_IN;
  }
}

function card({ name, title, price, emoji, img, tag, link, desc, platform }: ShopItem) {
  const sign = emoji || '🛍️';
  // Puts the emoji where a picture failed to load.
  const showSign = ({ target }: Event) => (target as Element).replaceWith(sign);
  const line = desc || tag;
  return html`
    <section class="card">
      <span class="picture">${img ? html`<img src=${img} alt="" loading="lazy" @error=${showSign}>` : sign}</span>
      <div>
        <b>${name || title || '未命名商品'}</b>
        ${line && html`<span class="soft">${line}</span>`}
        <p>
          ${price && html`<b class="num">¥${price.replace(/^¥/, '')}</b>`}
          ${platform && html`<span class="tag">${platform}</span>`}
          ${tag && html`<span class="tag">${tag}</span>`}
          <button class="btn" @click=${() => copyLink(link)}>复制链接</button>
        </p>
      </div>
    </section>`;
}

async function copyLink(link: string): Promise<void> {
  if (!link) myToast('链接待上架后更新');
  else if (await copyToClipboard(link)) myToast('已复制，去对应 App 打开即可');
  else alert('复制失败，请手动复制链接');
}

/** No control opens the page yet; its list is ready for the day when one does. */
export async function startShop(): Promise<void> {
  const items = await readShopList();
  render(items.map(card), byId('shopGrid', HTMLElement));
}
