import { html, render, type TemplateResult } from 'lit-html';
import emptyPicture from '../look/art/empty.svg';
import { beadTotal } from '../pattern/counts.ts';
import { assign } from '../shell/assign.ts';
import { byId, onChoice, onPress } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../shell/layers.ts';
import { createPace } from '../shell/pace.ts';
import { services } from '../shell/services.ts';
import { twoDigits } from '../shell/time-text.ts';
import { drawingCard } from './card.ts';
import { type DrawingMode, isOfPhoto } from './meta.ts';
import { restoreDrawing } from './restore.ts';
import { listDrawings, loadThumbnail, metaOf, type SavedDrawing } from './store.ts';

type Status = 'todo' | 'doing' | 'done';

/** What a card shows of a drawing. */
interface Card {
  drawing: SavedDrawing;
  mode: DrawingMode | 'image';
  status: Status;
  figures: { colours: number; beads: number; size: string } | null;
  /** Empty when it can't be loaded. */
  picture: string;
}

const BADGES: Record<Status, string> = { todo: '待拼', doing: '正在拼', done: '已拼' };

/** Reading many drawings takes a while: they come into view by so many. */
const AT_ONCE = 8;

let cards: Card[] = [];
const filter = { mode: 'all', status: 'all' };
/** The tab over which the page was opened. */
let tabBelow = 'home';
let latestReading = 0;

/** Reads the drawings anew. What was known of them stays in view meanwhile; deleted ones go at once. */
async function renderMyDrawingsPage(): Promise<void> {
  const reading = ++latestReading;
  const pace = createPace();
  let drawings: SavedDrawing[];
  try {
    drawings = listDrawings();
  } catch (error) {
    myToast(`读取失败: ${(error as Error).message}`);
    return;
  }
  const known = new Map(cards.map((card) => [card.drawing.name, card]));
  const show = () => {
    cards = drawings.flatMap(({ name }) => known.get(name) ?? []);
    if (cards.length || !drawings.length) showCards();
  };
  for (const [at, drawing] of drawings.entries()) {
    if (at % AT_ONCE === 0) show();
    const picture = known.get(drawing.name)?.picture || loadThumbnail(drawing);
    known.set(drawing.name, { ...readCard(drawing), picture });
    await pace();
    if (reading !== latestReading) return;
  }
  show();
}

function readCard(drawing: SavedDrawing): Omit<Card, 'picture'> {
  const meta = metaOf(drawing);
  const pattern = meta?.pixelData;
  return {
    drawing,
    mode: meta && isOfPhoto(meta) ? 'fourcolor' : (meta?.mode ?? 'image'),
    status: meta?.inBeading ? 'doing' : 'todo',
    figures: pattern
      ? {
          colours: pattern.colorMap.size,
          beads: beadTotal(pattern.colorMap),
          size: `${pattern.cols}×${pattern.rows}`,
        }
      : null,
  };
}

function showCards(): void {
  const count = (id: string, status?: Status) => {
    const counted = status ? cards.filter((card) => card.status === status) : cards;
    byId(id, HTMLElement).textContent = String(counted.length);
  };
  count('mdpStDone', 'done');
  count('mdpStDoing', 'doing');
  count('mdpStTodo', 'todo');
  count('mdpStAll');

  const search = byId('mdpSearch', HTMLInputElement).value.trim();
  const shown = cards.filter(
    ({ drawing, mode, status }) =>
      (filter.mode === 'all' || filter.mode === mode) &&
      (filter.status === 'all' || filter.status === status) &&
      drawing.title.includes(search),
  );
  const nothing = html`
    <div class="empty">
      <img src=${emptyPicture} alt="">
      <b>${cards.length ? '这个筛选下还没有图纸' : '还没有保存的图纸'}</b>
      <span class="soft">去首页创作，点「保存」即可收藏到这里</span>
    </div>`;
  render(shown.length ? shown.map(cardOf) : nothing, byId('myDrawingsPageGrid', HTMLElement));
}

function cardOf({ drawing, status, figures, picture }: Card): TemplateResult {
  const open = () => {
    // The drawing comes up once its picture is decoded, after this page has gone.
    void restoreDrawing(drawing.name);
    hideMyDrawingsPage();
  };
  const details = html`
    <span class="badge ${status}">${BADGES[status]}</span>
    <span class="soft num">
      ${
        figures
          ? html`
              <span><i class="ico ico-brush">🎨 </i>${figures.colours}</span>
              <span><i class="bead sign">◉ </i>${figures.beads}</span>
              <span><i class="ico ico-grid">▦ </i>${figures.size}</span>`
          : monthAndDay(drawing.mtime) || '图纸'
      }
    </span>`;
  return drawingCard(drawing, { picture, open, deleteSign: '✕', details });
}

/** Month and day; phones tell the time in milliseconds or in seconds. */
function monthAndDay(mtime: number | undefined): string {
  const date = new Date(mtime && mtime <= 1e12 ? mtime * 1000 : (mtime ?? Number.NaN));
  return Number.isNaN(date.getTime()) ? '' : `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

function showMyDrawingsPage(): void {
  tabBelow = document.querySelector<HTMLElement>('#bottomTabBar .tab.on')?.dataset.tab ?? 'home';
  void renderMyDrawingsPage();
  openLayer('myDrawingsPage');
}

export function hideMyDrawingsPage(): void {
  closeLayer('myDrawingsPage');
  if (tabBelow !== 'my') services.resetBottomTab?.();
}

/** Starts something new, as the home panel of this id does. */
function leaveFor(panel: string): void {
  closeLayer('myDrawingsPage');
  services.resetBottomTab?.();
  byId(panel, HTMLElement).click();
}

export function startDrawingsPage(): void {
  assign(services, { showMyDrawingsPage });
  document.addEventListener('drawingsChanged', () => {
    if (isLayerOpen('myDrawingsPage')) void renderMyDrawingsPage();
  });
  onPress('myDrawingsPageBack', hideMyDrawingsPage);
  onPress('mdpCalc', () => leaveFor('photoUploadPanel'));
  onPress('mdpUpload', () => leaveFor('pixelUploadPanel'));
  byId('mdpSearch', HTMLInputElement).addEventListener('input', showCards);
  onChoice('dwModes', ({ dataset }) => {
    filter.mode = dataset.m ?? 'all';
    showCards();
  });
  onChoice('dwStatus', ({ dataset }) => {
    filter.status = dataset.s ?? 'all';
    showCards();
  });
}
