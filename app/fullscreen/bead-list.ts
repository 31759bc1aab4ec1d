import { html, render } from 'lit-html';
import { openColorPicker } from '../canvas/colour-picker.ts';
import { openMergeDialog } from '../canvas/merge-dialog.ts';
import { mergeColors } from '../canvas/recolour.ts';
import { editor } from '../canvas/state.ts';
import { toggleHighlight } from '../editor/colours.ts';
import { nearestIn } from '../pattern/colour.ts';
import { byCount, countBead } from '../pattern/counts.ts';
import type { ColorEntry, ColorMap } from '../pattern/types.ts';
import { inBodyState } from '../shell/body-state.ts';
import { beadColor, byId, onPress } from '../shell/dom.ts';

/** Refills the list of beads beside the full-screen picture. */
export function updatePerlerColorPanel(): void {
  // Filter and draw pictures are shown without it, and counting their pixels takes seconds.
  if (inBodyState('filter-mode') || inBodyState('aux-ss-draw')) return;
  const colorMap = editor.currentPixelData?.colorMap ?? rebuildPerlerColorDataFromFilter();
  if (!colorMap) return;
  render(byCount(colorMap).map(row), byId('perlerColorList', HTMLElement));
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

/** A filter picture has no beads of its own: counts, pixel by pixel, which colours would come nearest. */
function rebuildPerlerColorDataFromFilter(): ColorMap | null {
  const pixels = editor.lastFilterData?.allPixels ?? [];
  if (!pixels.length || !editor.activePalette.length) return null;
  const colorMap: ColorMap = new Map();
  const nearest = nearestIn(editor.activePalette);
  for (const [red, green, blue] of pixels) countBead(colorMap, nearest(red, green, blue));
  editor.currentPixelData = { pixelColors: [], colorMap, gridW: 0, gridH: 0, cellSize: 0 };
  return colorMap;
}

export function startBeadList(): void {
  render(html`<li class="soft">暂无颜色数据</li>`, byId('perlerColorList', HTMLElement));
  document.addEventListener('gridColorsChanged', () => {
    if (inBodyState('perler-mode')) updatePerlerColorPanel();
  });
  onPress('perlerMergeLessBtn', openMergeDialog);
}
