/*
 * Shows the beads and their counts beside the full-screen picture. Changes of the pattern redraw
 * the list only while the body is in perler-mode, so updateBeadList has to be called on entering
 * it.
 */
import { html, render } from 'lit-html';
import { colourRow } from '../canvas/colour-row.ts';
import { openMergeDialog } from '../canvas/merge-dialog.ts';
import { editor } from '../canvas/state.ts';
import { byCount } from '../pattern/counts.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';

/** Refills the list of beads beside the full-screen picture. */
export function updateBeadList(): void {
  // A missing pattern counts as an empty map and gets the same hint as a pattern without beads.
  const colours = byCount(editor.currentPixelData?.colorMap ?? new Map());
  const nothing = html`<li class="soft">暂无颜色数据</li>`;
  render(colours.length ? colours.map(row) : nothing, byId('perlerColorList', HTMLElement));
}

/**
 * Defined below its user, which works because updateBeadList reads it only when called, after the
 * module has loaded.
 */
const row = colourRow({
  text: ({ name, count }) => html`<span><b>${name}</b><small class="num">${count}粒</small></span>`,
  button: '',
  merge: html`<i class="ico ico-merge" title="合并到最接近的颜色">🔀</i>`,
  replace: html`<i class="ico ico-replace" title="替换颜色">↻</i>`,
});

export function startBeadList(): void {
  document.addEventListener('gridColorsChanged', () => {
    if (inBodyState('perler-mode')) updateBeadList();
  });
  onPress('perlerMergeLessBtn', openMergeDialog);
}
