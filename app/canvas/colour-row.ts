import { html, type TemplateResult } from 'lit-html';
import type { ColorEntry } from '../pattern/types.ts';
import { beadColour, onceAtATime } from '../shell/dom.ts';
import { showRecolouring } from './canvas.ts';
import { openColourPicker } from './colour-picker.ts';
import { mergeColour } from './recolour.ts';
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
  const isOn = hex === editor.highlightedColour;
  return html`
    <li class=${isOn ? 'row on' : 'row'}>
      <button class="colour" aria-pressed=${isOn} @click=${() => highlight(isOn ? null : hex)}>
        <span class="bead" style=${beadColour(hex)}></span>${look.text(colour, isOn)}
      </button>
      <button class=${look.button} @click=${onceAtATime(() => mergeColour(hex))}>${look.merge}</button>
      <button class=${look.button} @click=${() => openColourPicker(hex)}>${look.replace}</button>
    </li>`;
};

/** Highlights a colour on the canvas; null shows all alike. */
export function highlight(hex: string | null): void {
  editor.highlightedColour = hex;
  showRecolouring();
}
