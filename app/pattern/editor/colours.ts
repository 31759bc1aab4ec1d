/*
 * Shows the current pattern's colours as a list whose buttons highlight a colour, merge it into
 * another or open the picker to replace it. After `startColours` has run, each `gridColorsChanged`
 * event on the document redraws the list from `editor.currentPixelData`. Highlighting goes through
 * `editor.highlightedColor`, which is set before `showRecolouring` is called.
 */
import { html, render } from 'lit-html';
import { beadColor, byId, onPress } from '../../shell/dom.ts';
import { byCount } from '../counts.ts';
import { editor } from '../state.ts';
import type { ColorEntry } from '../types.ts';
import { showRecolouring } from './canvas.ts';
import { openColorPicker } from './colour-picker.ts';
import { mergeColors } from './recolour.ts';

/** Rebuilds the colour list of the current pattern. */
export function updateColorPanel(): void {
  // Without a pattern the list stays as it is; `emptyColorPanel` is what clears it.
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  const row = ({ name, hex, count }: ColorEntry) => html`
    <li class=${hex === editor.highlightedColor ? 'row on' : 'row'}>
      <button class="colour" @click=${() => toggleHighlight(hex)}>
        <span class="bead" style=${beadColor(hex)}></span><b>${name}</b>
        <span class="soft num">${hex.toUpperCase()}</span><span class="soft num end">${count} 粒</span>
      </button>
      <button class="act" title="合并至最近色" @click=${() => mergeColors(hex)}>
        <i class="ico ico-merge">🔀</i>
      </button>
      <button class="act" title="替换为指定颜色" @click=${() => openColorPicker(hex)}>
        <i class="ico ico-replace">🔄</i>
      </button>
    </li>`;
  render(byCount(pattern.colorMap).map(row), byId('colorList', HTMLElement));
}

/** Highlights a colour on the canvas, or ends its highlight. */
export function toggleHighlight(hex: string): void {
  // With "#FF0000" highlighted, "#FF0000" again gives null, while "#00FF00" takes its place.
  editor.highlightedColor = hex === editor.highlightedColor ? null : hex;
  showRecolouring();
}

export function clearHighlight(): void {
  editor.highlightedColor = null;
  showRecolouring();
}

export function emptyColorPanel(): void {
  // Rendered into the same element as the list, so each replaces the other.
  render(html`<li class="row soft">上传图片后显示颜色清单</li>`, byId('colorList', HTMLElement));
}

export function startColours(): void {
  emptyColorPanel();
  onPress('clearHighlight', clearHighlight);
  document.addEventListener('gridColorsChanged', updateColorPanel);
}
