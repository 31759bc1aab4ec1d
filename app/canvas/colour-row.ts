import { html, type TemplateResult } from 'lit-html';
import type { ColorEntry } from '../pattern/types.ts';
import { beadColor } from '../shell/dom.ts';
import { showRecolouring } from './canvas.ts';
import { openColorPicker } from './colour-picker.ts';
import { mergeColors } from './recolour.ts';
import { editor } from './state.ts';

/** How a list shows its colours: what stands beside the bead, and the buttons that merge and replace the colour. */
interface RowLook {
  text(colour: ColorEntry, isOn: boolean): TemplateResult;
  /** Classes of both buttons. */
  button: string;
  merge: TemplateResult | string;
  replace: TemplateResult | string;
}

/** A colour of the pattern in a list. A press highlights it on the canvas, a second one ends that. */
export const colourRow = (look: RowLook) => (colour: ColorEntry) => {
  const { hex } = colour;
  const isOn = hex === editor.highlightedColor;
  return html`
    <li class=${isOn ? 'row on' : 'row'}>
      <button class="colour" @click=${() => highlight(isOn ? null : hex)}>
        <span class="bead" style=${beadColor(hex)}></span>${look.text(colour, isOn)}
      </button>
      <button class=${look.button} @click=${() => mergeColors(hex)}>${look.merge}</button>
      <button class=${look.button} @click=${() => openColorPicker(hex)}>${look.replace}</button>
    </li>`;
};

/** Highlights a colour on the canvas; null shows all alike. */
export function highlight(hex: string | null): void {
  editor.highlightedColor = hex;
  showRecolouring();
}
