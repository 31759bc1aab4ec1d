/*
 * Runs the calligraphy page: takes the typed text, draws it as a practice sheet, shows a preview
 * and opens it in full screen. `generate` builds the sheet in the shared editor state, and changes
 * of settings alter that sheet and redraw it. Drawing ends later in a callback, so a wish for the
 * full screen is kept in `isEntryPending` until `finishDrawing` can fulfil it.
 */
import { type CalligraphySheet, editor } from '../../canvas/state.ts';
import { assign } from '../../shell/assign.ts';
import { goBack } from '../../shell/back-router.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { copyCanvasTo } from '../preview.ts';
import { enterSameScreen, forgetEntry } from '../same-screen.ts';
import { drawSheet, isSheetLoading, reopenSheet, stopDrawing } from './draw-sheet.ts';
import { bindSettings, sheetSettings } from './settings.ts';

const MOST_CHARACTERS = 84;

/** The full screen was asked for while the sheet was not yet drawn: it opens when it is. */
let isEntryPending = false;

function openCalligraphyPage(): void {
  byId('calligraphyText', HTMLTextAreaElement).value = '';
  byId('cfPreviewCard', HTMLElement).hidden = true;
  byId('cfEmptyCard', HTMLElement).hidden = false;
  openLayer('calligraphyDialog');
  setBodyState('cf-open', true);
}

export function closeCalligraphyPage(): void {
  // Dropped on closing, or a drawing that ends late would open the full screen over another page.
  isEntryPending = false;
  forgetEntry();
  stopDrawing();
  closeLayer('calligraphyDialog');
  setBodyState('cf-open', false);
}

const typedText = (): string => byId('calligraphyText', HTMLTextAreaElement).value.trim();

/**
 * Gives the checked radio's value, or an empty string when none is checked.
 */
const chosen = (name: string): string =>
  document.querySelector<HTMLInputElement>(`[name=${name}]:checked`)?.value ?? '';

function generate(): void {
  const text = typedText();
  byId('cfEmptyCard', HTMLElement).hidden = true;
  // Spreading counts characters, not UTF-16 units: an emoji of one code point counts once. 84
  // pass, 85 are refused.
  const refusal = !text ? '请输入文字' : [...text].length > MOST_CHARACTERS ? '最多84个字' : null;
  if (refusal) {
    // A refused text draws nothing, so the wish must not linger and take effect after some later
    // drawing.
    isEntryPending = false;
    alert(refusal);
    return;
  }
  // Set before drawing, as `drawSheet` is given no sheet of its own.
  editor.sheet = {
    text,
    dir: chosen('calliDir') as CalligraphySheet['dir'],
    ltr: chosen('calliLtr') as CalligraphySheet['ltr'],
    font: sheetSettings.font,
  };
  drawSheet('生成中...', (error) => {
    if (!error) byId('cfPreviewCard', HTMLElement).hidden = false;
    finishDrawing(error);
    if (error) alert(`生成出错: ${error.message}`);
  });
}

/** Draws the sheet anew after a change of its settings. */
function redraw(): void {
  if (!editor.sheet) return;
  assign(editor.sheet, { font: sheetSettings.font });
  drawSheet('切换字体中...', finishDrawing);
}

function finishDrawing(error?: Error): void {
  // Read before it is cleared below. A failed drawing uses up the wish without entering.
  const isWanted = isEntryPending && !error;
  isEntryPending = false;
  copyCanvasTo('cfPreviewImg');
  if (isWanted) enterFullscreen();
}

/** Never with an older sheet than the text on the page. */
function enter(): void {
  const text = typedText();
  // Both sides are trimmed, so spaces around the text don't cause a new sheet. An empty text goes
  // to `generate` as well, which refuses it.
  if (!text || text !== editor.sheet?.text) {
    isEntryPending = true;
    generate();
  } else if (isSheetLoading()) {
    // The drawing under way ends in `finishDrawing`, which then enters.
    isEntryPending = true;
    myToast('正在渲染，完成后自动进入');
  } else enterFullscreen();
}

/**
 * This drawing reports to `onDrawn` and not to `finishDrawing`, so entering doesn't set off
 * another entry.
 */
function enterFullscreen(): void {
  // The canvas may hold another page's picture since.
  enterSameScreen('cf', () => new Promise<unknown>((onDrawn) => drawSheet('生成中...', onDrawn)));
}

export function startCalligraphy(): void {
  assign(services, { openCalligraphyPage, reopenSheet });
  onPress('calligraphyCancel', goBack);
  onPress('calligraphyGenerate', generate);
  onPress('calliEnterBtn', enter);
  onPress('cfPickPreset', () => myToast('精选字帖：敬请期待'));
  for (const [name, field] of [
    ['calliDir', 'dir'],
    ['calliLtr', 'ltr'],
  ]) {
    for (const radio of document.querySelectorAll(`[name=${name}]`)) {
      radio.addEventListener('change', () => {
        // The sheet takes the new value before it is redrawn. Without a sheet, the choice is read
        // from the radios when one is generated.
        if (editor.sheet) assign(editor.sheet, { [field]: chosen(name) });
        redraw();
      });
    }
  }
  bindSettings(redraw);
  // A font that took too long still comes, whatever its sheet was drawn with meanwhile.
  document.fonts?.addEventListener('loadingdone', () => {
    // Other modes keep their canvas, and a drawing under way is not started over.
    if (editor.currentMode === 'calligraphy' && !isSheetLoading()) redraw();
  });
}
