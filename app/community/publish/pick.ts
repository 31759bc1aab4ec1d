/*
 * Lets the user pick saved drawings for publishing and hands them on in the order of the taps.
 * Opening clears the selection and reads the drawings bit by bit, redrawing as they come in. Taps,
 * search and tabs change the shared record or the field and then draw from it. A running number
 * tells a reading that it has been replaced or that the page was closed.
 */
import { html, render } from 'lit-html';
import {
  drawingTs,
  loadSavedDrawings,
  loadThumbnail,
  metaOf,
  type SavedDrawing,
} from '../../drawings/store.ts';
import emptyPicture from '../../look/art/empty.svg';
import { byId, onChoice, onPress } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { createPace } from '../../shell/pace.ts';

/** A saved drawing that may be published. */
export interface Choice {
  /** The drawing's own name: its place in the list may change while people choose. */
  id: string;
  /**
   * Either the drawing's title or a name made up from what `drawingTs` finds.
   */
  title: string;
  picture: string;
  /**
   * A drawing without readable details counts as finished.
   */
  isDraft: boolean;
}

/** Reading many drawings takes a while: they come into view by so many. */
const AT_ONCE = 8;

const pick = {
  choices: [] as Choice[],
  /** In the order of the taps. */
  selected: [] as Choice[],
  filter: 'all',
  isRead: false,
  reading: 0,
};

export function openPick(): void {
  pick.selected = [];
  openLayer('batchPickPage');
  void readDrawings();
}

export function closePick(): void {
  // A reading under way sees the changed number after its next pause and stops.
  pick.reading++;
  closeLayer('batchPickPage');
}

async function readDrawings(): Promise<void> {
  // If this reading is number 3 and the page is closed or opened again, the number becomes 4 and
  // reading 3 ends without touching the list any more.
  const reading = ++pick.reading;
  const pace = createPace();
  pick.choices = [];
  pick.isRead = false;
  for (const drawing of loadSavedDrawings()) {
    // With 20 drawings this draws at 0, 8 and 16, and the end of the reading draws the rest. The
    // draw at 0 clears what an earlier opening left.
    if (pick.choices.length % AT_ONCE === 0) draw();
    pick.choices.push(choiceOf(drawing));
    await pace();
    if (reading !== pick.reading) return;
  }
  pick.isRead = true;
  draw();
}

const choiceOf = (drawing: SavedDrawing): Choice => ({
  id: drawing.name,
  title: drawing.title || `图纸${drawingTs(drawing.name) ?? ''}`,
  picture: loadThumbnail(drawing),
  isDraft: metaOf(drawing)?.status === 'draft',
});

function draw(): void {
  const search = byId('bpkSearch', HTMLInputElement).value.trim();
  // Search and tabs hide drawings without unpicking them; the count on the button still includes
  // those hidden.
  const shown = pick.choices.filter(
    ({ title, isDraft }) =>
      title.includes(search) && (pick.filter === 'all' || isDraft === (pick.filter === 'draft')),
  );
  const nothing = html`
    <div class="empty">
      <img src=${emptyPicture} alt="">
      <b>还没有图纸</b>
      <span class="soft">去首页创作，点「保存」即可收藏到这里</span>
    </div>`;
  // While reading goes on, an empty grid doesn't yet mean that there is nothing.
  render(shown.length || !pick.isRead ? shown.map(cell) : nothing, byId('bpkGrid', HTMLElement));

  const count = pick.selected.length;
  const next = byId('bpkNext', HTMLButtonElement);
  next.textContent = count ? `下一步：填资料（${count}）` : '下一步：填资料';
  next.disabled = count === 0;
}

function cell(choice: Choice) {
  // Counted from 1, so that 0 means not picked. The comparison is by object, which works because
  // the selection holds the very objects of `choices`.
  const place = pick.selected.indexOf(choice) + 1;
  return html`
    <button class=${place ? 'on' : ''} aria-pressed=${place > 0} @click=${() => toggle(choice)}>
      <span class="picture">
        ${choice.picture && html`<img src=${choice.picture} alt="">`}
        ${place ? html`<span class="place"><span class="sign">✓</span>${place}</span>` : ''}
      </span>
      ${choice.title}
    </button>`;
}

function toggle(choice: Choice): void {
  const { selected } = pick;
  // Unpicking the first of three moves the others up to 1 and 2; picked again, it comes third.
  pick.selected = selected.includes(choice)
    ? selected.filter((other) => other !== choice)
    : [...selected, choice];
  draw();
}

/** Whoever comes back from the form finds only what is still to be published. */
export function unpick({ id }: Choice): void {
  pick.selected = pick.selected.filter((choice) => choice.id !== id);
  draw();
}

/** `goOn` gets what was picked. */
export function startPick(goOn: (picked: Choice[]) => void): void {
  onPress('bpkBack', closePick);
  onPress('bpkNext', () => goOn(pick.selected));
  byId('bpkSearch', HTMLInputElement).addEventListener('input', draw);
  onChoice('bpkTabs', ({ dataset }) => {
    pick.filter = dataset.filter ?? 'all';
    draw();
  });
}
