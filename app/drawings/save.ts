import { beadingRun } from '../canvas/beading-run.ts';
import { patternCanvas, withoutHighlight } from '../canvas/canvas.ts';
import { editor, type FilterPicture, hasUnsavedWork } from '../canvas/state.ts';
import { assign } from '../shell/assign.ts';
import { myToast } from '../shell/feedback.ts';
import { encodePicture, readableCanvas } from '../shell/picture.ts';
import { USE_FILE_STORAGE } from './files.ts';
import type { DrawingMeta } from './meta.ts';
import { addToBrowser, announceDrawings, drawingName, saveDrawingMeta, saveDrawingPicture } from './store.ts';

/**
 * Saves the pattern canvas as a drawing, with all that is needed to go on with it; what is saved already is renewed.
 * Answers the drawing's name, or null when it was not saved whole, which the user has then been told.
 */
export const saveDrawing = (message = '✅ 已保存到我的图纸', { draft = false } = {}): string | null =>
  withoutHighlight(() => saveCanvas(message, draft));

/** Keeps what people have changed and not saved, as a draft. False when the phone refuses, which they have been told. */
export const keepUnsavedWork = (): boolean =>
  !hasUnsavedWork() || saveDrawing('已自动存入草稿箱', { draft: true }) !== null;

/** Before unsaved work is dropped for good: keeps it, and asks when that fails. */
export function mayDropWork(): boolean {
  if (keepUnsavedWork()) return true;
  const isDropped = confirm('修改没有保存，继续会丢失。仍要继续吗？');
  if (isDropped) editor.savedVersion = editor.version; // nobody is asked twice
  return isDropped;
}

function saveCanvas(message: string, draft: boolean): string | null {
  const canvas = patternCanvas();
  if (!canvas.width || !canvas.height) return null;
  const png = encodePicture(canvas);
  if (!png) {
    myToast('画布导出失败，请重新加载图片');
    return null;
  }
  const ts = drawingToRenew(draft) ?? String(Date.now());
  const meta = extractDrawingMeta();
  if (draft) meta.status = 'draft';
  try {
    if (!USE_FILE_STORAGE) addToBrowser(ts, canvas, meta);
    else if (saveDrawingPicture(ts, canvas, png)) saveDrawingMeta(ts, meta);
    else return null;
  } catch (error) {
    alert(`保存出错: ${(error as Error).message}`);
    announceDrawings();
    return null;
  }
  rememberSaved(ts, draft);
  announceDrawings();
  myToast(message);
  return drawingName(ts);
}

/** The metadata of what is being edited. */
function extractDrawingMeta(): DrawingMeta {
  const { look, currentMode, sheet, filterPicture, currentPixelData, flats, conversion } = editor;
  const meta: DrawingMeta = { filter: look, mode: currentMode ?? 'perler' };
  if (meta.mode === 'calligraphy' && sheet) meta.calliState = sheet;
  if (look === 'fourcolor') meta.fourColorColors = flats.fourcolor.colours;
  if (filterPicture) {
    meta.photo = encodePicture(canvasOf(filterPicture)) ?? undefined;
    if (look === 'fill') meta.fillColors = flats.fill.colours;
  }
  if (currentPixelData) assign(meta, { pixelData: currentPixelData, conversion });
  return meta;
}

function canvasOf({ width, height, data }: FilterPicture): HTMLCanvasElement {
  const context = readableCanvas(width, height);
  context.putImageData(new ImageData(data, width, height), 0, 0);
  return context.canvas;
}

/** A draft follows the changes of its pattern. Any other drawing, and one with a beading, stays as it was saved. */
function drawingToRenew(asDraft: boolean): string | null {
  const { kept } = beadingRun;
  if (!kept || kept.pattern !== editor.currentPixelData || kept.progress) return null;
  return kept.isDraft || (kept.version === editor.version && !asDraft) ? kept.ts : null;
}

function rememberSaved(ts: string, isDraft: boolean): void {
  const { currentPixelData: pattern, version } = editor;
  if (!pattern) return;
  editor.savedVersion = version;
  const isBeaded = beadingRun.kept?.version === version && beadingRun.kept.progress;
  if (isBeaded) return;
  beadingRun.kept = { pattern, version, ts, isDraft, progress: null };
  beadingRun.progress.set(ts, null);
}
