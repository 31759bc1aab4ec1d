import { html, render } from 'lit-html';
import { byId, onPress } from '../shell/dom.ts';
import { services } from '../shell/services.ts';
import { drawingCard } from './card.ts';
import { restoreDrawing } from './restore.ts';
import { listDrawings, loadFilesAsDataUrls, type SavedDrawing } from './store.ts';

const LATEST = 3;
let latestReading = 0;

/** Shows the latest drawings under the home panels. What was there stays until their pictures are read. */
async function renderMyDrawings(): Promise<void> {
  const reading = ++latestReading;
  let drawings: SavedDrawing[];
  try {
    drawings = listDrawings();
  } catch (error) {
    console.warn('[drawings]', error);
    return; // those last shown stay
  }
  const latest = drawings.slice(0, LATEST);
  const pictures = await loadFilesAsDataUrls(latest);
  if (reading !== latestReading) return;
  byId('myDrawings', HTMLElement).hidden = false;
  byId('myDrawingsMoreBtn', HTMLElement).hidden = drawings.length <= LATEST;
  showLatest(latest, pictures);
  if (latest.length) setTimeout(bringIntoView, 100);
}

function showLatest(drawings: SavedDrawing[], pictures: string[]): void {
  const item = (drawing: SavedDrawing, at: number) =>
    drawingCard(drawing, {
      picture: pictures[at],
      open: () => void restoreDrawing(drawing.name),
      deleteSign: '🗑',
    });
  const nothing = html`
    <p class="none">还没有保存的图纸<br><span class="soft">在拼豆模式下点击保存按钮即可收藏</span></p>`;
  render(drawings.length ? drawings.map(item) : nothing, byId('myDrawingsGrid', HTMLElement));
}

function bringIntoView(): void {
  const strip = byId('myDrawings', HTMLElement);
  if (strip.getBoundingClientRect().top > window.innerHeight) {
    strip.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }
}

export function startDrawingsStrip(): void {
  services.renderMyDrawings = renderMyDrawings;
  document.addEventListener('drawingsChanged', renderMyDrawings);
  onPress('myDrawingsMoreBtn', () => services.showMyDrawingsPage?.());
  void renderMyDrawings();
}
