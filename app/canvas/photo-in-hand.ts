import { buildActivePalette } from '../pattern/active-palette.ts';
import type { Brand } from '../pattern/palettes.ts';
import type { PixelData } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { byId } from '../shell/dom.ts';
import { beadingRun, goOnWithDrawing, type KeptPattern } from './beading-run.ts';
import { beginNewPicture, exitPixelMode, setPatternAgain, showEditor } from './canvas.ts';
import { type ConversionChoices, editor } from './state.ts';

const SELECTS = { size: 'sizeSelect', brand: 'brandSelect', palette: 'paletteSelect' } as const;

export const chosenValues = (): ConversionChoices => ({
  size: byId(SELECTS.size, HTMLSelectElement).value,
  brand: byId(SELECTS.brand, HTMLSelectElement).value,
  palette: byId(SELECTS.palette, HTMLSelectElement).value,
});

/** Whether nobody has chosen anything else since. */
export function areChosen(choices: ConversionChoices): boolean {
  const { size, brand, palette } = chosenValues();
  return size === choices.size && brand === choices.brand && palette === choices.palette;
}

/** Shows choices that were made before, without converting anything. */
function showChoices(choices: ConversionChoices): void {
  editor.conversion = choices;
  offerSize(choices.size);
  for (const choice of ['size', 'brand', 'palette'] as const) {
    const select = byId(SELECTS[choice], HTMLSelectElement);
    if (offers(select, choices[choice])) select.value = choices[choice];
  }
}

const offers = (select: HTMLSelectElement, wanted: string): boolean =>
  [...select.options].some(({ value }) => value === wanted);

/** Patterns that were read from charts have sizes of their own: the list offers that of the pattern in hand. */
function offerSize(size: string): void {
  const select = byId(SELECTS.size, HTMLSelectElement);
  select.querySelector('[data-own]')?.remove();
  if (offers(select, size)) return;
  const own = new Option(`${size}×${size}`, size);
  own.dataset.own = '';
  select.append(own);
}

/** The choices that a saved pattern was made with, for its next conversion. */
export function takeChoices(choices: ConversionChoices): void {
  showChoices(choices);
  const { brand, palette } = chosenValues();
  editor.activePalette = buildActivePalette(brand as Brand, Number(palette));
}

/** A photo with its pattern and all choices, to come back to it later. */
export interface PhotoInHand {
  pattern: PixelData;
  kept: KeptPattern | null;
  state: Pick<
    typeof editor,
    'rawPixelColors' | 'sourceImage' | 'conversion' | 'madeWith' | 'version' | 'savedVersion'
  >;
}

export function photoInHand(): PhotoInHand | null {
  const { currentPixelData: pattern, rawPixelColors, sourceImage } = editor;
  const { conversion, madeWith, version, savedVersion } = editor;
  if (!pattern) return null;
  const kept = beadingRun.kept?.pattern === pattern ? beadingRun.kept : null;
  return {
    pattern,
    kept,
    state: { rawPixelColors, sourceImage, conversion, madeWith, version, savedVersion },
  };
}

/** Takes a photo back from another of its patterns. */
export function takeBack({ pattern, kept, state }: PhotoInHand): void {
  assign(editor, { ...state, ...state.madeWith });
  showChoices(state.conversion);
  if (kept) goOnWithDrawing(kept);
  setPatternAgain(pattern);
}

/** Takes a photo in hand again, whatever the canvas has held since. */
export function reopenPhoto(photo: PhotoInHand): void {
  if (editor.currentPixelData !== photo.pattern) {
    beginNewPicture();
    editor.highlightedColour = null;
    takeBack(photo);
  }
  exitPixelMode();
  editor.currentMode = 'perler';
  showEditor();
}
