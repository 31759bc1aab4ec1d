/*
 * Leads a painter through the colours of a picture in the full screen: one is shown alone, ticked
 * off when painted, and the next follows. Two things make up the state: `done`, which lives only
 * here, and the `selected` slot in `editor.flats`, which the draw page uses too. A change of
 * selection goes through `selectColour`, and the legend is rendered on `lookChanged`; a change of
 * `done` alone has to render it directly. `startColouring` and `endColouring` clear both at either
 * end.
 */
import { html, render } from 'lit-html';
import { editor } from '../../canvas/state.ts';
import { inBodyState } from '../../shell/body-state.ts';
import { byId, onPress, onSinglePress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { isFlat, selectColour, showLook } from '../filters/look.ts';
import { listColours, paintClass, type SlotColour } from './colour-list.ts';

/** The slots that are painted. */
const done = new Set<number>();

/** What there is to paint; line drawings have no colours. */
function items(): SlotColour[] {
  const { look } = editor;
  return isFlat(look) ? listColours(look) : [];
}

/**
 * Null has two meanings: all colours are shown, or the look has none.
 */
const current = (): number | null => (isFlat(editor.look) ? editor.flats[editor.look].selected : null);

/** Shows one colour alone on the phone; the projector follows when it is sent the picture again. */
function select(slot: number | null): void {
  if (isFlat(editor.look)) void selectColour(editor.look, slot);
}

/** Every painting begins with the whole picture and no colour done. */
export async function startColouring(): Promise<void> {
  // Cleared before the look is shown, or the picture would open with just the colour selected on
  // the draw page.
  forgetColouring();
  await showLook();
  renderLegend();
}

function forgetColouring(): void {
  done.clear();
  // In every flat look, not only the current one, so that no selection waits in a look that is
  // opened later.
  for (const flat of Object.values(editor.flats)) flat.selected = null;
}

function renderLegend(): void {
  const all = items();
  byId('auxDrawLegend', HTMLElement).hidden = all.length === 0;
  // A fill picture can have many colours, so it gets one swatch with arrows and a list; four
  // colours fit side by side as chips.
  render(editor.look === 'fill' ? navigator(all) : all.map(chip), byId('auxDlColors', HTMLElement));
  // `every` is true for an empty list. Without the check of the length, a line drawing would count
  // as finished.
  const isAllDone = all.length > 0 && all.every(({ slot }) => done.has(slot));
  const button = byId('auxDlDone', HTMLButtonElement);
  button.textContent = isAllDone ? '已完成' : '完成';
  button.disabled = isAllDone;

  const count = all.filter(({ slot }) => done.has(slot)).length;
  byId('auxDlShProg', HTMLElement).textContent = all.length ? `已完成 ${count}/${all.length} 色` : '';
  render(all.map(row), byId('auxDlShList', HTMLElement));
}

function chip({ slot, hex, name }: SlotColour) {
  const isOn = current() === slot;
  const isDone = done.has(slot);
  return html`
    <button
      class=${`${paintClass(hex, isOn)}${isDone ? ' done' : ''}`}
      style=${`--c:${hex}`}
      @click=${() => select(isOn ? null : slot)}
    >${name}${isDone ? html`<i class="ico ico-check">✓</i>` : ''}</button>`;
}

function navigator(all: SlotColour[]) {
  // Undefined while the whole picture is shown; the swatch then stands for all colours.
  const shown = all.find(({ slot }) => slot === current());
  return html`
    <div class="one-by-one">
      <button aria-label="上一个颜色" @click=${() => step(-1)}><i class="ico ico-back">‹</i></button>
      <button id="auxDlSwatch" @click=${() => openLayer('auxDlMask')}>
        <span class=${shown ? 'bead full' : 'bead all'} style=${shown ? `--c:${shown.hex}` : ''}></span>
        ${shown ? labelOf(shown) : '全部颜色'}
      </button>
      <button aria-label="下一个颜色" @click=${() => step(1)}><i class="ico ico-next">›</i></button>
    </div>`;
}

/**
 * `name` is an empty string when no paint matches, so `||` is needed and `??` would leave the
 * label blank. Slot 0 then reads 颜色1.
 */
const labelOf = ({ name, slot }: SlotColour): string => name || `颜色${slot + 1}`;

/**
 * A second press on the colour keeps it selected, unlike on a chip; the sheet has a button of its
 * own for all colours.
 */
function row(colour: SlotColour) {
  const isDone = done.has(colour.slot);
  const isShown = colour.slot === current();
  const toggle = () => {
    // `delete` tells whether the slot was in the set, so one line ticks and unticks. No look
    // changes by it and no event follows, hence the rendering here.
    if (!done.delete(colour.slot)) done.add(colour.slot);
    renderLegend();
  };
  return html`
    <li class=${isShown ? 'row on' : 'row'}>
      <button class="colour" aria-pressed=${isShown} @click=${() => select(colour.slot)}>
        <span class=${isDone ? 'bead full done' : 'bead full'} style=${`--c:${colour.hex}`}></span>
        <b>${labelOf(colour)}</b>
      </button>
      <button class=${isDone ? 'tickbox on' : 'tickbox'} aria-pressed=${isDone} @click=${toggle}>
        <span>${isDone ? '✓' : '勾'}</span>
      </button>
    </li>`;
}

function step(direction: 1 | -1): void {
  const all = items();
  if (all.length === 0) return;
  const from = Math.max(
    0,
    all.findIndex(({ slot }) => slot === current()),
  );
  // The added length keeps the index from going below zero: with three colours, back from the
  // first is (0 - 1 + 3) % 3 = 2, the last.
  select(all[(from + direction + all.length) % all.length].slot);
}

/** The colour in hand is painted: on to the next that isn't. */
function finishColour(): void {
  // With no colour in hand nothing is marked, and the press just picks the first one to paint.
  const slot = current();
  if (slot !== null) done.add(slot);
  // Searched from the start of the list, so a colour that was skipped comes before those further
  // on. With the first and third of four done, the second is next.
  const next = items().find((item) => !done.has(item.slot));
  // `??` lets slot 0 through. With nothing left, null brings the whole picture back.
  select(next?.slot ?? null);
  if (!next) myToast('全部颜色已完成');
}

/** Back from the full screen, the picture is whole again. */
function endColouring(): void {
  closeLayer('auxDlMask');
  // Must be read before `forgetColouring` clears the selection. The picture is drawn again only if
  // a single colour was showing.
  const wasPartial = current() !== null;
  forgetColouring();
  if (wasPartial) void showLook();
}

export function startLegend(): void {
  services.endColouring = endColouring;
  document.addEventListener('lookChanged', () => {
    if (inBodyState('aux-ss-draw')) renderLegend();
  });
  onSinglePress('auxDlDone', finishColour);
  onPress('auxDlShAll', () => select(null));
  onPress('auxDlShClose', () => closeLayer('auxDlMask'));
  closeOnTapBeside('auxDlMask');
}
