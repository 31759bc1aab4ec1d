import { html, render } from 'lit-html';
import * as v from 'valibot';
import { startBeading } from '../../canvas/beading-run.ts';
import { saveDrawing } from '../../drawings/save.ts';
import { inkOn } from '../../pattern/colour.ts';
import { GridData } from '../../pattern/shared-grid.ts';
import { beadColour, byId, onPress } from '../../shell/dom.ts';
import { myToast, showToast } from '../../shell/feedback.ts';
import { communityCall } from '../../shell/gateway.ts';
import { fetchWithTimeout } from '../../shell/http.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { ago } from '../ago.ts';
import { type CommunityItem, readItem, themeLabel } from '../item.ts';
import { type BeadCount, beadCounts, totalOf } from './beads.ts';

export const detail = {
  item: null as CommunityItem | null,
  /** By pattern, as soon as its grid has arrived once. */
  beads: new Map<string, BeadCount[]>(),
  /** Counts what was begun here: an answer to anything but the latest comes too late to act. */
  errand: 0,
};

/** Shows at once what the list knows of a pattern, and the rest as it arrives. */
export async function openDetail(known: CommunityItem): Promise<void> {
  detail.errand++;
  detail.item = { ...known, dataUrl: undefined };
  draw();
  byId('cmldScroll', HTMLElement).scrollTop = 0;
  openLayer('cmlDetailPage');
  const { code, message, data } = await communityCall('detail', { id: known.id });
  if (detail.item?.id !== known.id) return;
  const item = code === 0 && readItem(data);
  if (item) {
    detail.item = item;
    draw();
    void countBeads(item);
  } else myToast(message || '图纸加载失败');
}

export function closeDetail(): void {
  detail.errand++;
  detail.item = null;
  closeLayer('cmlDetailPage');
}

function draw(): void {
  const { item } = detail;
  if (!item) return;
  const { title, imgUrl, theme, w, h, size, authorName, ts, approvedAt, dataUrl } = item;
  const author = authorName || 'Muvo用户';
  const texts = {
    cmldNavTitle: title || '图纸详情',
    cmldTitle: title || '未命名图纸',
    cmldTheme: themeLabel(theme),
    cmldFace: [...author][0],
    cmldAuthor: author,
    cmldSize: `${w || size || '?'}×${h || size || '?'}`,
    cmldTime: ago(approvedAt || ts),
  };
  for (const [part, text] of Object.entries(texts)) byId(part, HTMLElement).textContent = text;
  const place = byId('cmldPicture', HTMLElement);
  const showNone = () => render('无预览图', place);
  if (imgUrl) render(html`<img src=${imgUrl} alt="" @error=${showNone}>`, place);
  else showNone();
  for (const action of ['cmldSave', 'cmldGo']) byId(action, HTMLButtonElement).disabled = !dataUrl;
  drawBeads();
}

function drawBeads(): void {
  const { item } = detail;
  const beads = item?.dataUrl ? detail.beads.get(item.id) : undefined;
  const figures = item?.colorCount
    ? [item.colorCount, item.beadCount ?? 0]
    : beads
      ? [beads.length, totalOf(beads)]
      : [];
  byId('cmldColors', HTMLElement).textContent = figures[0]?.toLocaleString() ?? '—';
  byId('cmldBeads', HTMLElement).textContent = figures[1]?.toLocaleString() ?? '—';
  render(beads?.length ? beadList(beads) : '', byId('cmldList', HTMLElement));
}

/** The brightness from which dark letters stand out more than white ones. */
const DARK_PRINT_FROM = 115;

const beadList = (beads: BeadCount[]) => html`
  <h2 class="section">
    豆子清单<small class="num">共${beads.length}色 · ${totalOf(beads).toLocaleString()}颗</small>
  </h2>
  <ul class="card beads">
    ${beads.map(
      ({ hex, code, count }) => html`
        <li>
          <span class="bead full" style="${beadColour(hex)};color:${inkOn(hex, DARK_PRINT_FROM)}">${code}</span>
          <span class="num">${count}</span>
        </li>`,
    )}
  </ul>`;

/** All that is counted of a grid. */
const Colours = v.object({ colorMap: GridData.entries.colorMap });

/** Patterns published long ago don't say how many beads they need: their grid does. */
async function countBeads(item: CommunityItem): Promise<void> {
  if (!item.dataUrl || detail.beads.has(item.id)) return;
  const grid = await fetchGrid(item, Colours);
  if (!grid) return;
  detail.beads.set(item.id, beadCounts(grid.colorMap));
  if (detail.item?.id === item.id) drawBeads();
}

const GRID_MS = 12_000;

/** What is needed of the pattern itself: from the gateway, or where that fails from its own address. */
async function fetchGrid<Needed extends v.GenericSchema>(
  { id, dataUrl }: CommunityItem,
  needed: Needed,
): Promise<v.InferOutput<Needed> | null> {
  const { code, data } = await communityCall('grid', { id });
  const answered = v.safeParse(needed, data);
  if (code === 0 && answered.success) return answered.output;
  if (!dataUrl) return null;
  try {
    return v.parse(needed, await (await fetchWithTimeout(dataUrl, GRID_MS)).json());
  } catch {
    return null;
  }
}

/** Makes the shown pattern the current one, and goes on from there unless the user has left meanwhile. */
async function take(waiting: string, failure: string, goOn: () => void): Promise<void> {
  if (!detail.item?.dataUrl) {
    myToast('图纸加载中，请稍候');
    return;
  }
  const errand = ++detail.errand;
  const hideWaiting = showToast(waiting);
  const grid = await fetchGrid(detail.item, GridData);
  hideWaiting();
  if (errand !== detail.errand) return;
  if (services.loadCommunityGrid?.(grid)) goOn();
  else myToast(failure);
}

function closeLibrary(): void {
  closeDetail();
  closeLayer('cmlPage');
}

const use = () =>
  take('正在加载图纸…', '图纸加载失败', () => {
    closeLibrary();
    startBeading();
  });

const save = () =>
  take('正在保存…', '图纸保存失败', () => {
    const isSaved = saveDrawing('已保存到我的图纸') !== null;
    if (isSaved) closeLibrary();
    services.exitEditorToHome?.(!isSaved);
  });

export function startDetail(): void {
  services.openCommunityPattern = (item) => void openDetail(item);
  addEventListener('online', () => {
    if (detail.item && !detail.item.dataUrl) void openDetail(detail.item);
  });
  onPress('cmlDetailBack', closeDetail);
  onPress('cmldGo', use);
  onPress('cmldSave', save);
}
