import { html, nothing, render } from 'lit-html';
import { codeKey } from '../../../lane/colour/codes.ts';
import { groupBy } from '../../../lane/math/group.ts';
import { MARD_PALETTE } from '../../pattern/palettes.ts';
import type { Bead, PaletteEntry } from '../../pattern/types.ts';
import { beadColour, byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../../shell/layers.ts';
import { colourCheck } from './state.ts';

const MOST_RECENT = 10;
const MOST_FOUND = 30;

/** The sheet's layer follows from these two: a search lies over an open letter, a letter over the overview. */
let activeLetter = '';
let recent: Bead[] = [];
let assign: (bead: Bead) => void = () => {};

const searchField = () => byId('ccAssignSearch', HTMLInputElement);

/** Offers every code that charts are printed in, whatever photos are converted to, for the selected beads. */
export function openAssignSheet(): void {
  if (colourCheck.selected.size === 0) {
    myToast('请先选珠子');
    return;
  }
  byId('ccAssignTitle', HTMLElement).textContent = `为已选 ${colourCheck.selected.size} 颗改色号`;
  activeLetter = '';
  searchField().value = '';
  show();
  openLayer('ccAssignMask');
}

function show(): void {
  const wanted = searchField().value.trim().toUpperCase();
  const body = byId('ccAssignBody', HTMLElement);
  render(wanted ? searchLayer(wanted) : activeLetter ? letterLayer(activeLetter) : mainLayer(), body);
  body.scrollTop = 0;
}

/** The palette by the first character of its codes, letters in order. */
function coloursByLetter(): { letter: string; colours: PaletteEntry[] }[] {
  return [...groupBy(MARD_PALETTE, ({ name }) => name[0] ?? '?')]
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([letter, colours]) => ({ letter, colours }));
}

const cell = (bead: Bead) => html`
  <button @click=${() => pick(bead)}><span class="bead" style=${beadColour(bead.hex)}></span>${bead.name}</button>`;

function mainLayer() {
  const letterRow = ({ letter, colours }: { letter: string; colours: PaletteEntry[] }) => html`
    <button class="row" @click=${() => openLetter(letter)}>
      <b>${letter}</b>
      ${colours.slice(0, 5).map(({ hex }) => html`<span class="bead" style=${beadColour(hex)}></span>`)}
      <span class="soft num end">${colours.length}</span><i class="ico ico-next">›</i>
    </button>`;
  return html`
    <p id="ccAssignBrand" class="soft">MARD（${MARD_PALETTE.length}色）</p>
    ${recent.length > 0 ? html`<h3 class="section">最近使用</h3><div id="ccAssignRecent" class="swatches">${recent.map(cell)}</div>` : nothing}
    <h3 class="section">按品牌字母</h3>
    <div id="ccAssignLetters" class="list">${coloursByLetter().map(letterRow)}</div>`;
}

function letterLayer(letter: string) {
  const colours = coloursByLetter().find((group) => group.letter === letter)?.colours ?? [];
  return html`
    <div class="section">
      <button id="ccAssignLetterBack" class="back" @click=${() => openLetter('')}><i class="ico ico-back">← </i>返回</button>
      ${letter} 系列（${colours.length}色）
    </div>
    <div id="ccAssignLetterGrid" class="swatches all">${colours.map(cell)}</div>`;
}

function searchLayer(wanted: string) {
  // Many charts print A5 as "A05", and people type what they see.
  const code = codeKey(wanted);
  const isWanted = ({ name }: Bead) => name === code || name.toUpperCase().includes(wanted);
  const found = MARD_PALETTE.filter(isWanted).slice(0, MOST_FOUND);
  return found.length > 0
    ? html`<div id="ccAssignGrid" class="swatches all">${found.map(cell)}</div>`
    : html`<p class="soft">没有匹配的色号</p>`;
}

function openLetter(letter: string): void {
  activeLetter = letter;
  show();
}

function pick({ name, hex }: Bead): void {
  recent = [{ name, hex }, ...recent.filter((bead) => bead.name !== name)].slice(0, MOST_RECENT);
  closeSheet();
  assign({ name, hex });
}

function closeSheet(): void {
  closeLayer('ccAssignMask');
}

/** Closes the topmost layer: the search, the letter, then the sheet. */
export function closeAssignLayer(): void {
  if (searchField().value) {
    searchField().value = '';
    show();
  } else if (activeLetter) openLetter('');
  else closeSheet();
}

export function startAssignSheet(replaceSelected: (bead: Bead) => void): void {
  assign = replaceSelected;
  searchField().addEventListener('input', show);
  onPress('ccAssignClose', closeSheet);
  closeOnTapBeside('ccAssignMask');
}
