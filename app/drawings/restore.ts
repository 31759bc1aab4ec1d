import * as v from 'valibot';
import { beadingRun, startBeading } from '../canvas/beading-run.ts';
import { beginNewPicture, exitPixelMode, patternCanvas, setPattern, showEditor } from '../canvas/canvas.ts';
import { takeChoices } from '../canvas/photo-in-hand.ts';
import { forgetPattern } from '../canvas/reset.ts';
import { showPattern, takeCanvas } from '../canvas/show.ts';
import { type ConversionChoices, editor } from '../canvas/state.ts';
import { cellPicture } from '../pattern/draw-pattern.ts';
import { brandOf } from '../pattern/palettes.ts';
import type { PixelData } from '../pattern/types.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { loadPicture, type Picture, pictureSize } from '../shell/picture.ts';
import { services } from '../shell/services.ts';
import { askFiles } from './files.ts';
import { type DrawingMeta, isOfPhoto, readMeta, readPattern } from './meta.ts';
import { drawingTs, listDrawings, restoreDrawingMeta, type SavedDrawing } from './store.ts';

/**
 * Opens a saved drawing on the screen where its work goes on; nothing happens when it is gone.
 * The screen comes up only after the caller has closed its own.
 */
export async function restoreDrawing(name: string): Promise<void> {
  try {
    const drawing = listDrawings().find((entry) => entry.name === name);
    if (!drawing) return myToast('这张图纸已经不在了');
    if (drawing.path) await restoreFromFiles(drawing.path, drawingTs(name));
    else await restoreFromBrowser(drawing);
  } catch (error) {
    alert(`恢复失败: ${(error as Error).message}`);
  }
}

async function restoreFromFiles(path: string, ts: string | null): Promise<void> {
  const { ok, error, dataUrl } = askFiles('loadDrawing', path);
  if (!ok) return alert(`读取失败: ${error}`);
  const picture = await decode(dataUrl);
  if (!picture) return;
  const meta = ts ? restoreDrawingMeta(ts) : null;
  if (ts && !meta) myToast('这张图纸的数据读不出来，只能看图片');
  await applyDrawing(meta, picture, ts);
}

/** Entries of older forms hold their picture in full, or the pattern itself. */
const olderForms = v.object({
  sourceImageDataURL: v.optional(v.string()),
  w: v.optional(v.number()),
  h: v.optional(v.number()),
});

async function restoreFromBrowser(drawing: SavedDrawing): Promise<void> {
  const { sourceImageDataURL, w, h } = v.parse(olderForms, drawing);
  const pattern = readPattern(drawing);
  if (pattern) {
    goToCanvas();
    showPattern(pattern);
    editor.sourceImage = cellPicture(pattern);
  } else {
    const picture = await decode(sourceImageDataURL || drawing.thumb);
    if (!picture) return;
    const { width, height } = pictureSize(picture);
    await applyDrawing(readMeta(drawing.meta), picture, null, { width: w ?? width, height: h ?? height });
  }
}

let latestOpening = 0;

/** Null when a drawing was pressed again meanwhile: coming up a second time, it would take back what was done since. */
async function decode(address: string | null | undefined): Promise<Picture | null> {
  const opening = ++latestOpening;
  const picture = await loadPicture(address ?? null);
  if (!picture) throw new Error('图片无法读取');
  return opening === latestOpening ? picture : null;
}

async function applyDrawing(
  meta: DrawingMeta | null,
  picture: Picture,
  ts: string | null,
  size = pictureSize(picture),
): Promise<void> {
  if (meta && restoreRouteByMeta(meta, picture, ts)) return;
  goToCanvas();
  showPicture(picture, size);
  if (meta?.mode === 'calligraphy') restoreCalligraphy(meta, picture);
  else if (meta && isOfPhoto(meta)) await reopenDrawing(meta, picture);
}

/** The canvas lies under the home tab. */
function goToCanvas(): void {
  if (!inBodyState('home-tab')) services.resetBottomTab?.();
}

/**
 * Leads a pattern straight to the guide, the photo page or the consumption page, and one with unread cells to their
 * review. False for all other drawings.
 */
function restoreRouteByMeta(meta: DrawingMeta, picture: Picture, ts: string | null): boolean {
  const { mode, status, inBeading, pixelData, boardSize, anchorPos } = meta;
  // The phone may have refused to save how far it has come since.
  const progress = beadingRun.progress.get(ts ?? '') ?? meta.progress ?? null;
  const isBeading = inBeading && pixelData;
  const isDraft = status === 'draft' && mode !== 'calligraphy' && mode !== 'fourcolor';
  if (!isBeading && !isDraft && !pixelData) return false;
  showPicture(picture);
  if (pixelData) {
    usePattern(pixelData, meta.conversion);
    beadingRun.kept = {
      pattern: pixelData,
      version: editor.version,
      ts,
      isDraft: isDraft && !isBeading,
      progress,
    };
    if (ts) beadingRun.progress.set(ts, progress);
  }
  if (isBeading) services.openBeadingPage?.({ boardSize, anchorPos });
  else if (isDraft && pixelData?.unread?.size) services.goOnReviewing?.();
  else if (isDraft) services.reopenPhotoPage?.();
  else startBeading();
  return true;
}

function showPicture(picture: Picture, { width, height } = pictureSize(picture)): void {
  beginNewPicture();
  forgetPattern();
  exitPixelMode();
  const canvas = patternCanvas();
  canvas.width = width;
  canvas.height = height;
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  editor.sourceImage = picture;
  editor.currentMode = 'perler';
  showEditor();
}

/** Makes a saved pattern the current one, with the choices that it was made with. */
function usePattern(pattern: PixelData, conversion?: ConversionChoices): void {
  editor.currentGridSize = Math.max(pattern.cols, pattern.rows);
  const size = String(editor.currentGridSize);
  takeChoices({ palette: '295', brand: brandOf(pattern.colorMap.keys()), ...conversion, size });
  // Converted from its saved picture, the lines between the cells would become beads.
  editor.sourceImage = cellPicture(pattern);
  // A pattern that lay over its own picture comes back without it, so it is drawn in its own cells.
  pattern.blockSize = 0;
  setPattern(pattern);
}

function restoreCalligraphy({ calliState }: DrawingMeta, picture: Picture): void {
  byId('controlArea', HTMLElement).hidden = true;
  if (calliState) services.reopenSheet?.(calliState);
  else {
    takeCanvas('calligraphy', pictureSize(picture)).drawImage(picture, 0, 0);
    services.openFullscreen?.();
  }
}

const reopenDrawing = async (meta: DrawingMeta, picture: Picture) =>
  services.reopenLook?.({
    look: meta.filter ?? 'fourcolor',
    photo: meta.lastFilterData ?? (await loadPicture(meta.photo ?? null)),
    colours: (meta.filter === 'fill' ? meta.fillColors : meta.fourColorColors) ?? [],
    picture,
  });
