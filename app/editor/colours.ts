/*
 * Keeps the editor's colour list in step with the current pattern: it is drawn once at the start
 * and again on each gridColorsChanged event, with a hint in place of the rows while no pattern is
 * open.
 */
import { html, render } from 'lit-html';
import { colourRow, highlight } from '../canvas/colour-row.ts';
import { editor } from '../canvas/state.ts';
import { byCount } from '../pattern/counts.ts';
import { byId, onPress } from '../shell/dom.ts';

const row = colourRow({
  text: ({ name, hex, count }) => html`
    <b>${name}</b><span class="soft num">${hex.toUpperCase()}</span><span class="soft num end">${count} 粒</span>`,
  button: 'press act',
  merge: html`<i class="ico ico-merge" title="合并至最近色">🔀</i>`,
  replace: html`<i class="ico ico-replace" title="替换为指定颜色">🔄</i>`,
});

/** Rebuilds the colour list for the current pattern, or for none. */
function showColours(): void {
  const pattern = editor.currentPixelData;
  const nothing = html`<li class="row soft">上传图片后显示颜色清单</li>`;
  render(pattern ? byCount(pattern.colorMap).map(row) : nothing, byId('colorList', HTMLElement));
}

export function startColours(): void {
  showColours();
  onPress('clearHighlight', () => highlight(null));
  // The rows are read from the shared editor state, so code that changes the pattern has to send
  // this event or the list goes stale.
  document.addEventListener('gridColorsChanged', showColours);
}
