import { html, render } from 'lit-html';
import { showRecolouring } from '../canvas/canvas.ts';
import { openColorPicker } from '../canvas/colour-picker.ts';
import { mergeColors } from '../canvas/recolour.ts';
import { editor } from '../canvas/state.ts';
import { byCount } from '../pattern/counts.ts';
import type { ColorEntry } from '../pattern/types.ts';
import { beadColor, byId, onPress } from '../shell/dom.ts';

/** Rebuilds the colour list for the current pattern, or for none. */
export function updateColorPanel(): void {
  const pattern = editor.currentPixelData;
  if (!pattern) {
    render(html`<li class="row soft">上传图片后显示颜色清单</li>`, byId('colorList', HTMLElement));
    return;
  }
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
  editor.highlightedColor = hex === editor.highlightedColor ? null : hex;
  showRecolouring();
}

export function clearHighlight(): void {
  editor.highlightedColor = null;
  showRecolouring();
}

export function startColours(): void {
  updateColorPanel();
  onPress('clearHighlight', clearHighlight);
  document.addEventListener('gridColorsChanged', updateColorPanel);
}
