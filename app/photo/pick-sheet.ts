/*
 * Offers the editor's size, brand and palette selects as a sheet of buttons. The select stays the
 * one holder of the choice: each opening builds the sheet from its options, and a tap writes the
 * value back. Setting a value from code fires no event, so change is dispatched by hand to start
 * the conversion, and onPicked then lets the page show the choice.
 */
import { render } from 'lit-html';
import { option } from '../shell/controls.ts';
import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../shell/layers.ts';

/** The editor's selects that the page offers as sheets of big buttons. */
const PICK_MAP = {
  size: { select: 'sizeSelect', title: '分辨率' },
  brand: { select: 'brandSelect', title: '色卡' },
  palette: { select: 'paletteSelect', title: '色数' },
};

export const chosenOption = (key: keyof typeof PICK_MAP): HTMLOptionElement =>
  byId(PICK_MAP[key].select, HTMLSelectElement).selectedOptions[0];

/** A choice goes through the editor's select, which converts the picture again. */
function openPickSheet(key: keyof typeof PICK_MAP, onPicked: () => void): void {
  const { select: id, title } = PICK_MAP[key];
  const select = byId(id, HTMLSelectElement);
  const choose = (value: string) => {
    closeLayer('phPickMask');
    // Tapping the present choice just closes the sheet and converts nothing.
    if (value === select.value) return;
    select.value = value;
    select.dispatchEvent(new Event('change'));
    onPicked();
  };
  byId('phPickTitle', HTMLElement).textContent = title;
  render(
    [...select.options].map(({ value, text }) => option(text, value === select.value, () => choose(value))),
    byId('phPickList', HTMLElement),
  );
  openLayer('phPickMask');
}

export function startPickSheet(onPicked: () => void): void {
  for (const key of ['size', 'brand', 'palette'] as const) {
    document
      .querySelector(`#photoPage [data-pick=${key}]`)
      ?.addEventListener('click', () => openPickSheet(key, onPicked));
  }
  closeOnTapBeside('phPickMask');
  onPress('phPickCancel', () => closeLayer('phPickMask'));
}
