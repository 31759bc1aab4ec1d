import { html, render } from 'lit-html';
import type { CommunityItem } from '../../community/item.ts';
import { assign } from '../../shell/assign.ts';
import { byId } from '../../shell/dom.ts';
import { openArea } from '../../shell/feedback.ts';
import { services } from '../../shell/services.ts';
import { loadBanners } from './list.ts';

const TURN_EVERY_MS = 3500;
/** The slide's own movement, and a little more. */
const ARRIVED_AFTER_MS = 420;
const SWIPE_PX = 40;

/**
 * The track shows a copy of the last banner before the first, and a copy of the first after the last, so that
 * turning on always moves the same way. Resting on a copy, it jumps unseen to the banner itself.
 */
const banner = {
  items: [] as CommunityItem[],
  pos: 1,
  timer: undefined as ReturnType<typeof setInterval> | undefined,
  snapTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  loaded: false,
};

/** Asks for the banners until a list has arrived, then keeps them turning. */
async function refreshBanner(): Promise<void> {
  if (banner.loaded) {
    startTurning();
    return;
  }
  // An earlier request may be slow, or never be answered.
  const items = await loadBanners();
  if (banner.loaded) return;
  assign(banner, { items, loaded: true });
  showBanners();
}

function showBanners(): void {
  const { items } = banner;
  byId('hv2Banner', HTMLElement).hidden = items.length === 0;
  const slides = items.length > 1 ? [items[items.length - 1], ...items, items[0]] : items;
  render(slides.map(slide), byId('hv2BnTrack', HTMLElement));
  render(
    items.map(() => html`<i></i>`),
    byId('hv2BnDots', HTMLElement),
  );
  place(items.length > 1 ? 1 : 0, false);
  startTurning();
}

function openPattern(item: CommunityItem): void {
  const open = services.openCommunityPattern;
  openArea(open && (() => open(item)));
}

const slide = (item: CommunityItem) => html`
  <button class="slide" @click=${() => openPattern(item)}>
    <span class="tag">今日推荐</span>
    <b>${item.title || '精选图纸'}</b>
    <span class="line">点击查看 · 开始拼制${sizeText(item)}</span>
    ${item.imgUrl ? html`<img src=${item.imgUrl} alt="" loading="lazy">` : html`<i class="blank"></i>`}
  </button>`;

function sizeText({ size, w, h }: CommunityItem): string {
  const columns = size || w;
  return columns ? `　${columns}×${size || h || w}` : '';
}

function place(pos: number, moving: boolean): void {
  banner.pos = pos;
  const track = byId('hv2BnTrack', HTMLElement);
  track.classList.toggle('moving', moving);
  track.style.transform = `translateX(${-100 * pos}%)`;
  const count = banner.items.length;
  const marked = count > 1 ? (pos - 1 + count) % count : 0;
  [...byId('hv2BnDots', HTMLElement).children].forEach((dot, position) => {
    dot.classList.toggle('on', position === marked);
  });
}

/** From a copy to the banner that it copies. */
function leaveCopy(): void {
  clearTimeout(banner.snapTimer);
  const count = banner.items.length;
  if (banner.pos === 0) place(count, false);
  else if (banner.pos === count + 1) place(1, false);
}

function step(direction: 1 | -1): void {
  if (banner.items.length < 2) return;
  leaveCopy();
  // Read back, or the browser takes the jump and the step for one movement.
  void byId('hv2BnTrack', HTMLElement).offsetWidth;
  place(banner.pos + direction, true);
  banner.snapTimer = setTimeout(leaveCopy, ARRIVED_AFTER_MS);
}

function startTurning(): void {
  clearInterval(banner.timer);
  if (banner.items.length > 1) banner.timer = setInterval(turn, TURN_EVERY_MS);
}

/** Pages lie over the home screen for hours: turning unseen would only cost the battery. */
function turn(): void {
  if (!byId('hv2Banner', HTMLElement).closest('[inert]')) step(1);
}

export function startBanner(): void {
  services.refreshBanner = refreshBanner;
  const track = byId('hv2BnTrack', HTMLElement);
  let startX = 0;
  track.addEventListener(
    'touchstart',
    ({ touches }) => {
      clearInterval(banner.timer);
      startX = touches[0].clientX;
    },
    { passive: true },
  );
  track.addEventListener('touchend', ({ changedTouches }) => {
    const moved = changedTouches[0].clientX - startX;
    if (Math.abs(moved) > SWIPE_PX) step(moved < 0 ? 1 : -1);
    startTurning();
  });
  track.addEventListener('touchcancel', startTurning);
  void refreshBanner();
}
