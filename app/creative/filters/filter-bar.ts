/*
 * Draws the tabs for the looks and the palette of the four-colour look, and wires the buttons
 * beside them. Presses go to the functions of `look.ts`, which change `editor` and redraw; the
 * `lookChanged` event they end with renders the bar again. The bar therefore keeps no state of its
 * own.
 */
import { html, render } from 'lit-html';
import { pickColour } from '../../canvas/colour-picker.ts';
import { editor, type Look } from '../../canvas/state.ts';
import { chip } from '../../shell/controls.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { REPLACEMENTS, shortColourLabel } from '../four-colours.ts';
import { pickFilterPicture } from './load.ts';
import { replaceColour, selectColour, swapMiddleColours, switchLook } from './look.ts';

const LOOKS: { look: Look; sign: string; label: string }[] = [
  { look: 'line', sign: '✏️', label: '线框' },
  { look: 'bw', sign: '⬛', label: '黑白' },
  { look: 'fourcolor', sign: '🎨', label: '四色' },
  { look: 'original', sign: '🖼️', label: '原始' },
];

/** Shows the drawing that is open in the editor: its look, and the colours of a four-colour one. */
function renderFilterBar(): void {
  const tab = ({ look, sign, label }: (typeof LOOKS)[number]) =>
    chip(html`<span><span class="sign">${sign}</span>${label}</span>`, look === editor.look, () =>
      switchLook(look),
    );
  render(LOOKS.map(tab), byId('filterTabs', HTMLElement));
  byId('filterGroupRow2', HTMLElement).hidden = editor.look !== 'fourcolor';
  render(editor.flats.fourcolor.colours.map(paletteItem), byId('fourColorPaletteBar', HTMLElement));
}

/**
 * `slot` is the colour's place in `colours` and also the number stored for its pixels, so the
 * order of the palette must not change here.
 */
function paletteItem(hex: string, slot: number) {
  const isSelected = editor.flats.fourcolor.selected === slot;
  const replace = () =>
    pickColour(
      REPLACEMENTS.map((colour) => ({ name: colour, hex: colour })),
      (colour) => void replaceColour('fourcolor', slot, colour.hex),
    );
  // Pressing the selected colour again sends null, which brings the whole picture back.
  return html`
    <div class=${isSelected ? 'on' : ''}>
      <button aria-pressed=${isSelected} @click=${() => selectColour('fourcolor', isSelected ? null : slot)}>
        <span class="bead full" style=${`--c:${hex}`}></span>${shortColourLabel(hex)}
      </button>
      <button title="替换颜色" @click=${replace}><i class="ico ico-replace">🔄</i></button>
    </div>`;
}

export function startFilterBar(): void {
  document.addEventListener('lookChanged', renderFilterBar);
  onPress('filterReuploadBtn', pickFilterPicture);
  onPress('swapColorsBtn', swapMiddleColours);
  // Choosing the look again clears its slots and colours, and four colours are clustered without a
  // seed, so the parts can come out differently.
  onPress('regenerateBtn', () => switchLook('fourcolor'));
}
