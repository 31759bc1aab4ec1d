/*
 * Binds the controls for size, palette and background removal so that a change converts the
 * current picture again. Size and palette are written to the shared editor state first; the
 * background controls store nothing there and just start the conversion.
 */
import { convertAgain, processImage, selectedGridSize } from '../canvas/convert.ts';
import { processPixelImage } from '../canvas/pixel-import.ts';
import { editor } from '../canvas/state.ts';
import { buildActivePalette } from '../pattern/active-palette.ts';
import type { Brand } from '../pattern/palettes.ts';
import { albumPickAsFile } from '../shell/album-picker.ts';
import { byId, findById, onPress } from '../shell/dom.ts';
import { hideLoading, showLoading } from '../shell/loading.ts';

/** Takes another palette and converts the current photo with it. */
function applyPalette(size: number): void {
  showLoading('正在切换色板...');
  // After the overlay is drawn: the selection itself holds the page for a moment.
  setTimeout(async () => {
    try {
      // Has to be stored before convertAgain is called, so that the conversion can find the new
      // palette.
      editor.activePalette = buildActivePalette(byId('brandSelect', HTMLSelectElement).value as Brand, size);
      await convertAgain();
    } finally {
      // Also runs when building the palette or converting fails, so the overlay can't stay over
      // the page.
      hideLoading();
    }
  }, 60);
}

export function startConversionSettings(): void {
  byId('sizeSelect', HTMLSelectElement).addEventListener('change', () => {
    editor.currentGridSize = selectedGridSize();
    void convertAgain();
  });
  const palette = byId('paletteSelect', HTMLSelectElement);
  // Both selects share one handler: the size is read at the change, the brand when the timer in
  // applyPalette fires.
  for (const select of [palette, byId('brandSelect', HTMLSelectElement)]) {
    select.addEventListener('change', () => applyPalette(Number.parseInt(palette.value, 10)));
  }
  // The mode is looked up at the press, so a new file is read the same way as the picture that is
  // open.
  onPress('reloadBtn', () => albumPickAsFile(editor.isPixelMode ? processPixelImage : processImage));
  startBackgroundRemoval();
}

/** Controls of the background removal, which a page may lack. */
function startBackgroundRemoval(): void {
  const removal = findById('bgRemoveSelect', HTMLSelectElement);
  removal?.addEventListener('change', () => {
    const margin = findById('marginGroup', HTMLElement);
    if (margin) margin.hidden = removal.value !== 'auto';
    void convertAgain();
  });
  const slider = findById('marginSlider', HTMLInputElement);
  // This event fires while the slider is still moving, so one drag can start many conversions,
  // none of which is awaited.
  slider?.addEventListener('input', () => {
    const label = findById('marginValue', HTMLElement);
    if (label) label.textContent = slider.value;
    void convertAgain();
  });
  findById('protectLightToggle', HTMLInputElement)?.addEventListener('change', () => void convertAgain());
}
