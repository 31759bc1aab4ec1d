import { html, render } from 'lit-html';
import { openColorPicker } from '../canvas/colour-picker.ts';
import { openMergeDialog } from '../canvas/merge-dialog.ts';
import { mergeColors } from '../canvas/recolour.ts';
import { editor } from '../canvas/state.ts';
import { toggleHighlight } from '../editor/colours.ts';
import { byCount } from '../pattern/counts.ts';
import type { ColorEntry } from '../pattern/types.ts';
import { inBodyState } from '../shell/body-state.ts';
import { beadColor, byId, onPress } from '../shell/dom.ts';

/** Refills the list of beads beside the full-screen picture. */
export function updatePerlerColorPanel(): void {
  const colours = byCount(editor.currentPixelData?.colorMap ?? new Map());
  const nothing = html`<li class="soft">暂无颜色数据</li>`;
  render(colours.length ? colours.map(row) : nothing, byId('perlerColorList', HTMLElement));
}

const row = ({ name, hex, count }: ColorEntry) => html`
  <li class=${hex === editor.highlightedColor ? 'row on active' : 'row'}>
    <button class="colour" @click=${() => toggleHighlight(hex)}>
      <span class="bead" style=${beadColor(hex)}></span>
      <span><b>${name}</b><small class="num">${count}粒</small></span>
    </button>
    <button title="合并到最接近的颜色" @click=${() => mergeColors(hex)}><i class="ico ico-merge">🔀</i></button>
    <button title="替换颜色" @click=${() => openColorPicker(hex)}><i class="ico ico-replace">↻</i></button>
  </li>`;

export function startBeadList(): void {
  document.addEventListener('gridColorsChanged', () => {
    if (inBodyState('perler-mode')) updatePerlerColorPanel();
  });
  onPress('perlerMergeLessBtn', openMergeDialog);
}
