import { html, render } from 'lit-html';
import type { Bead } from '../pattern/types.ts';
import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../shell/layers.ts';
import { replaceColour } from './recolour.ts';
import { editor } from './state.ts';

/** Lets the user choose one of these colours; nothing is called when the picker is closed without a choice. */
export function pickColour(colours: readonly Bead[], onPick: (colour: Bead) => void): void {
  const choose = (colour: Bead) => {
    close();
    onPick(colour);
  };
  const swatch = (colour: Bead) => html`
    <button class="swatch" @click=${() => choose(colour)}>
      <span class="bead" style=${`--c:${colour.hex}`}></span>${colour.name}
    </button>`;
  const grid = byId('colorPickerGrid', HTMLElement);
  render(colours.map(swatch), grid);
  openLayer('colorPickerOverlay');
  grid.scrollTop = 0;
}

/** Lets the user choose the colour of the palette that replaces `fromHex` in the whole pattern. */
export function openColourPicker(fromHex: string): void {
  const others = editor.activePalette.filter(({ hex }) => hex !== fromHex);
  pickColour(others, ({ hex }) => replaceColour(fromHex, hex));
}

const close = (): void => closeLayer('colorPickerOverlay');

export function startColourPicker(): void {
  onPress('colorPickerClose', close);
  onPress('colorPickerCancel', close);
  closeOnTapBeside('colorPickerOverlay');
}
