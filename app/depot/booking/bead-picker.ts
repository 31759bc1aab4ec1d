/*
 * Asks for one bead of the default brand in two steps, which replace each other in the same layer.
 * A series leads to its colours and the back button leads to the series again. Only a chosen bead
 * reaches `pick`; cancelling closes the layer without calling it.
 */
import { html } from 'lit-html';
import { beadColour } from '../../shell/dom.ts';
import { closeLayer } from '../../shell/layers.ts';
import { beadsOfBrand, bySeries, DEFAULT_BRAND, type DepotBead } from '../beads.ts';
import { showSheet } from '../sheets.ts';

const SHOWN_OF_SERIES = 5;

/** Has the user choose a bead, first its series, then its colour. */
export function openBeadPicker(pick: (bead: DepotBead) => void): void {
  const beads = beadsOfBrand(DEFAULT_BRAND);
  const cancel = html`<button class="btn quiet" @click=${() => closeLayer('btPickerMask')}>取消</button>`;

  const showSeries = () => {
    // A row shows the first five colours as a sample, but its count is that of the whole series.
    const row = ([letter, members]: [string, DepotBead[]]) => html`
      <button class="row" @click=${() => showColours(letter, members)}>
        <b>${letter}</b>
        ${members.slice(0, SHOWN_OF_SERIES).map(({ hex }) => html`<span class="bead" style=${beadColour(hex)}></span>`)}
        <span class="soft num end">${members.length} 色</span>
      </button>`;
    showSheet(
      'btPickerMask',
      html`
        <h2>选择珠子色号 · 字母<small class="soft num">（mard ${beads.length} 色）</small></h2>
        <div class="body">${[...bySeries(beads)].map(row)}</div>
        ${cancel}`,
    );
  };

  const showColours = (letter: string, members: DepotBead[]) => {
    // Returns the handler rather than running it, so that nothing is picked while rendering. The
    // layer closes before `pick` runs; the other way round, a picker that `pick` opened again
    // would be closed at once.
    const choose = (bead: DepotBead) => () => {
      closeLayer('btPickerMask');
      pick(bead);
    };
    showSheet(
      'btPickerMask',
      html`
        <header>
          <button class="back" @click=${showSeries}><i class="ico ico-back">‹</i> 返回</button>
          <h2>${letter}</h2>
        </header>
        <div class="body swatches">
          ${members.map(
            (bead) => html`
              <button @click=${choose(bead)}>
                <span class="bead" style=${beadColour(bead.hex)}></span>${bead.code}
              </button>`,
          )}
        </div>
        ${cancel}`,
    );
  };

  showSeries();
}
