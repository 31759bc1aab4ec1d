import { html, render } from 'lit-html';
import * as v from 'valibot';
import { assign } from '../../shell/assign.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { askShell } from '../../shell/native.ts';
import { loadPicture } from '../../shell/picture.ts';
import { leadsTo, linksIn } from './links.ts';
import { type PictureLinks, picturesIn, titleOf } from './note.ts';

/** Where the social app's links lead, and the host of its pictures in full size. */
const NOTE_HOSTS: string[] = (import.meta.env.VITE_NOTE_HOSTS ?? 'notes.example share.example').split(' ');
const PICTURE_HOST: string = import.meta.env.VITE_NOTE_PICTURES ?? 'pictures.notes.example';

const text = v.nullish(v.string());
const Clipboard = v.object({ ok: v.nullish(v.boolean()), text });
const Reply = v.object({
  ok: v.nullish(v.boolean()),
  text,
  uri: text,
  code: v.nullish(v.union([v.number(), v.string()])),
  message: text,
  reason: text,
});

/** One picture of the note. */
interface Thumb {
  links: PictureLinks;
  state: 'loading' | 'shown' | 'failed';
  /** What it is shown from … */
  address: string | null;
  /** … and whether that is a file on the phone, which recognition can take. */
  isOnPhone: boolean;
}

let title = '';
let thumbs: Thumb[] = [];
/** Counts what the user asks for: an answer to something earlier comes too late. */
let turn = 0;
/** The turn on which a chosen picture is being fetched; the status line speaks of that. */
let pickingOn = 0;
let onPicked: (uri: string) => void;

const linkField = () => byId('xhsLinkInput', HTMLInputElement);
const status = (content: unknown = ''): void => void render(content, byId('xhsStatus', HTMLElement));

/** Takes charts from a note of the social app, whose link the user has copied there. */
export async function openShareLink(): Promise<void> {
  const mine = startOver();
  linkField().value = '';
  openLayer('xhsPickPage');
  const bridge = window.RecognizeBridge;
  if (!bridge?.getClipboardText) return;
  const copied = await askShell('__xhsOnClip', Clipboard, (reply) => bridge.getClipboardText?.(reply)).catch(
    () => null,
  );
  const link = linksIn((copied?.ok && copied.text) || '').find((found) => leadsTo(NOTE_HOSTS, found));
  // Whoever has begun to type or left the page knows better.
  if (!link || mine !== turn || linkField().value) return;
  linkField().value = link;
  await fetchNote(link);
}

function startOver(): number {
  title = '';
  thumbs = [];
  status();
  showThumbs();
  return ++turn;
}

export function closeShareLink(): void {
  turn++;
  closeLayer('xhsPickPage');
}

async function fetchNote(shared: string): Promise<void> {
  const mine = startOver();
  const links = linksIn(shared);
  const link = links.find((found) => leadsTo(NOTE_HOSTS, found)) ?? links[0];
  const bridge = window.RecognizeBridge;
  if (!link) return status('没找到链接：请粘贴小红书「分享→复制链接」的内容');
  if (!bridge?.httpGetText) return status('当前版本不支持提取');
  status('正在打开笔记页…');
  const reply = await askShell('__xhsOnPage', Reply, (callback) =>
    bridge.httpGetText?.(link, callback),
  ).catch(() => null);
  if (mine !== turn) return;
  if (!reply?.ok) {
    const reason = reply?.message || reply?.reason || `HTTP ${reply?.code ?? ''}`;
    return status(`打开失败：${reason}\n请确认链接有效、网络正常后重试`);
  }
  const pictures = picturesIn(reply.text ?? '', PICTURE_HOST);
  if (pictures.length === 0) {
    return status(
      '没提取到图片：该笔记可能需要登录才能查看，或被风控拦截。\n请改用：小红书里截图/保存图片 → 本地上传',
    );
  }
  title = titleOf(reply.text ?? '');
  thumbs = pictures.map((links) => ({ links, state: 'loading', address: null, isOnPhone: false }));
  tellCount();
  showThumbs();
  for (const thumb of thumbs) void loadThumb(thumb);
}

function tellCount(): void {
  const failed = thumbs.filter(({ state }) => state === 'failed').length;
  const isSettled = thumbs.every(({ state }) => state !== 'loading');
  const next = failed > 0 && isSettled ? `，${failed} 张缩略图加载失败（其余可正常点选）` : '，点一张转图纸';
  status([title && html`<b>「${title}」</b>\n`, `提取到 ${thumbs.length} 张图片${next}`]);
}

function showThumbs(): void {
  const button = (thumb: Thumb, i: number) => html`
    <button class=${thumb.state} aria-label=${`第 ${i + 1} 张`} @click=${() => press(thumb)}>${
      thumb.state === 'failed'
        ? html`<i class="ico ico-rotate"></i><span>加载失败<br>点我再试</span>`
        : thumb.address && html`<img src=${thumb.address} alt="">`
    }</button>`;
  render(thumbs.map(button), byId('xhsGrid', HTMLElement));
}

/** Tries the picture's links one after the other until one can be shown. */
async function loadThumb(thumb: Thumb): Promise<void> {
  const settle = (change: Partial<Thumb>) => {
    assign(thumb, change);
    if (!thumbs.includes(thumb)) return;
    showThumbs();
    if (thumbs.every(({ state }) => state !== 'loading') && pickingOn !== turn) tellCount();
  };
  for (const link of thumb.links) {
    const file = window.RecognizeBridge?.downloadImage ? await download(link, '__xhsThumb') : null;
    if (!thumbs.includes(thumb)) return;
    const address = window.RecognizeBridge?.downloadImage ? file?.uri : link;
    if (address && (await loadPicture(address))) {
      return settle({ state: 'shown', address, isOnPhone: address === file?.uri });
    }
  }
  settle({ state: 'failed' });
}

async function download(link: string, name: '__xhsThumb' | '__xhsOnDl') {
  const reply = await askShell(name, Reply, (callback) =>
    window.RecognizeBridge?.downloadImage?.(link, callback),
  ).catch(() => null);
  return reply?.ok && reply.uri ? { ...reply, uri: reply.uri } : { ...reply, uri: null };
}

async function press(thumb: Thumb): Promise<void> {
  if (thumb.state === 'failed') {
    thumb.state = 'loading';
    showThumbs();
    return loadThumb(thumb);
  }
  if (thumb.isOnPhone && thumb.address) return goOn(thumb.address);
  if (!window.RecognizeBridge?.downloadImage) return status('当前版本不支持提取');
  const mine = ++turn;
  pickingOn = mine;
  status('正在下载图片…');
  const { uri, message, reason } = await download(thumb.address ?? thumb.links[0], '__xhsOnDl');
  if (mine !== turn) return;
  pickingOn = 0;
  if (uri) goOn(uri);
  else status(`下载失败：${message || reason || '网络错误'}\n请重试或换一张图`);
}

function goOn(uri: string): void {
  // A second tap comes when the first has closed the page.
  if (!isLayerOpen('xhsPickPage')) return;
  closeShareLink();
  onPicked(uri);
}

export function startShareLink(road: { picked(uri: string): void }): void {
  onPicked = road.picked;
  onPress('xhsBack', closeShareLink);
  linkField().form?.addEventListener('submit', (event) => {
    event.preventDefault();
    linkField().blur();
    void fetchNote(linkField().value);
  });
}
