/*
 * One settings object holds what a calligraphy sheet is drawn with, and several sets of controls
 * on different pages show and change it. A touched control passes its new value to `change`, which
 * writes the object, brings the controls and swatches in line with it and then calls `onChange`.
 * The object is shared: draw-sheet.ts reads it when it paints and sets its font when a saved sheet
 * is reopened.
 */
import { render } from 'lit-html';
import { assign } from '../../shell/assign.ts';
import { dots } from '../../shell/controls.ts';
import { byId } from '../../shell/dom.ts';
import { fillFontSelect } from './fonts.ts';
import type { SheetSettings } from './sheet.ts';

export const sheetSettings: SheetSettings & { font: string } = {
  perLine: 8,
  withBlanks: false,
  gridColour: '#cc0000',
  textColour: '#000000',
  font: 'KaiTi',
};

const COUNTS = {
  calliCount: 'calliCountVal',
  auxCalliCount: 'auxCalliCountVal',
  calliLiveSlider: 'calliLiveVal',
};
const FONTS = { calligraphyFont: 'label', auxCalliFont: 'short', calliLiveFont: 'short' } as const;
const BLANKS = ['calliBlank', 'auxCalliBlank'];
const SWATCHES = [
  { setting: 'gridColour', rows: ['cfCellSwatches', 'calliCellSwatches'] },
  { setting: 'textColour', rows: ['cfTextSwatches', 'calliTextSwatches'] },
] as const;
const COLOURS = {
  gridColour: ['#000000', '#0055ff', '#ffffff', '#cc0000'],
  textColour: ['#000000', '#cc0000', '#ffffff', '#0055ff'],
};

/** Makes all controls show the settings, whichever was touched. */
export function showSettings(): void {
  const { perLine, withBlanks, font } = sheetSettings;
  for (const [slider, value] of Object.entries(COUNTS)) {
    byId(slider, HTMLInputElement).value = String(perLine);
    byId(value, HTMLElement).textContent = String(perLine);
  }
  // A font without a `short` or `label`, such as aoyagireisyosimo, has no option in the lists, so
  // they show nothing as chosen while it is set.
  for (const id of Object.keys(FONTS)) byId(id, HTMLSelectElement).value = font;
  for (const id of BLANKS) byId(id, HTMLInputElement).checked = withBlanks;
}

/** Binds the settings wherever they stand; `onChange` draws the sheet anew. */
export function bindSettings(onChange: () => void): void {
  const change = (changed: Partial<typeof sheetSettings>) => {
    assign(sheetSettings, changed);
    // Values set by script fire no input or change events, so this can't call `change` again.
    showSettings();
    renderSwatches();
    onChange();
  };
  const renderSwatches = () => {
    for (const { setting, rows } of SWATCHES) {
      const choose = (colour: string) => change({ [setting]: colour });
      for (const id of rows) {
        render(dots(COLOURS[setting], sheetSettings[setting], choose), byId(id, HTMLElement));
      }
    }
  };
  for (const id of Object.keys(COUNTS)) {
    const slider = byId(id, HTMLInputElement);
    slider.addEventListener('input', () => change({ perLine: slider.valueAsNumber }));
  }
  for (const [id, text] of Object.entries(FONTS)) {
    const select = byId(id, HTMLSelectElement);
    fillFontSelect(select, text);
    select.addEventListener('change', () => change({ font: select.value }));
  }
  for (const id of BLANKS) {
    const box = byId(id, HTMLInputElement);
    box.addEventListener('change', () => change({ withBlanks: box.checked }));
  }
  // Drawn without going through `change`, so that binding alone doesn't call `onChange`.
  renderSwatches();
}
