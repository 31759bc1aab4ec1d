import { showEditor } from '../../canvas/canvas.ts';
import { takeCanvas } from '../../canvas/show.ts';
import { type CalligraphySheet, editor } from '../../canvas/state.ts';
import { byId } from '../../shell/dom.ts';
import { hideLoading, showLoading } from '../../shell/loading.ts';
import { CALLIGRAPHY_FONTS, getFontFamily, isFontSettled, loadFont } from './fonts.ts';
import { sheetSettings, showSettings } from './settings.ts';
import { layOutSheet, paintSheet } from './sheet.ts';

let latest = 0;
let isLoading = false;

/** Whether the sheet still waits for its font. */
export const isSheetLoading = (): boolean => isLoading;

/**
 * Draws the current sheet once its font is there, under a word on what takes so long. A sheet that was asked for earlier
 * never replaces it. `onDrawn` gets what went wrong, if anything did.
 */
export function drawSheet(text: string, onDrawn: (error?: Error) => void): void {
  const sheet = editor.sheet;
  if (!sheet) return;
  const turn = ++latest;
  isLoading = true;
  if (!isFontSettled(sheet.font)) showLoading(text);
  loadFont(sheet.font, () => {
    if (turn !== latest) return;
    isLoading = false;
    hideLoading();
    try {
      // It may have been turned while its font came.
      putOnCanvas(editor.sheet ?? sheet);
    } catch (error) {
      console.warn('[calligraphy]', error);
      onDrawn(error as Error);
      return;
    }
    onDrawn();
  });
}

/** For a page that is left: its sheet must not open over what comes next. */
export function stopDrawing(): void {
  if (!isLoading) return;
  latest++;
  isLoading = false;
  hideLoading();
}

function putOnCanvas(sheet: CalligraphySheet): void {
  const layout = layOutSheet(sheet, sheetSettings);
  paintSheet(takeCanvas('calligraphy', layout), layout, sheetSettings, {
    family: getFontFamily(sheet.font),
    lowered: CALLIGRAPHY_FONTS[sheet.font]?.lowered,
  });
  showEditor();
  byId('controlArea', HTMLElement).hidden = true;
}

/** Opens a saved sheet in the editor, with the panel that adjusts it. */
export function reopenSheet(sheet: CalligraphySheet): void {
  editor.sheet = { ...sheet };
  sheetSettings.font = sheet.font;
  showSettings();
  byId('calliLivePanel', HTMLElement).hidden = false;
  drawSheet('生成中...', () => {});
}
