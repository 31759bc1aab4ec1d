import * as v from 'valibot';
import { beadingRun } from '../canvas/beading-run.ts';
import { listOf, maybe } from '../shell/lenient.ts';
import { createPace } from '../shell/pace.ts';
import { changeRecord, readRecord, readText, removeText } from '../shell/storage.ts';
import { dayAndTime } from '../shell/time-text.ts';
import { askFiles, USE_FILE_STORAGE } from './files.ts';
import { type DrawingMeta, plainMeta, readMeta } from './meta.ts';

export interface SavedDrawing {
  /** "drawing_<ts>.png", with the time of its first save: the drawing's identity. */
  name: string;
  title: string;
  /** Where the phone keeps the picture; absent in a plain browser. */
  path?: string;
  /** The thumbnail's path, in a plain browser the thumbnail itself. */
  thumb: string | null;
  /** Milliseconds, or seconds on some phones. */
  mtime?: number | undefined;
  /** Only in a plain browser: the metadata as stored. */
  meta?: unknown;
}

const DRAWINGS_INDEX_KEY = 'perler_drawings_index';
const THUMB_SIDE = 200;

const metaFile = (ts: string): string => `meta_${ts}.json`;
const metaKey = (ts: string): string => `perler_meta_${ts}`;

export const drawingName = (ts: string): string => `drawing_${ts}.png`;

/** The time in a drawing's name; entries of other names have no metadata of their own. */
export const drawingTs = (name: string): string | null => /drawing_(\d+)/.exec(name)?.[1] ?? null;

/** Newest first; empty when they can't be listed. */
export function loadSavedDrawings(): SavedDrawing[] {
  try {
    return listDrawings();
  } catch (error) {
    console.warn('[drawings]', error);
    return [];
  }
}

/** The same for a list that people look at: throws when the drawings can't be listed, so that nobody says there are none. */
export function listDrawings(): SavedDrawing[] {
  if (!USE_FILE_STORAGE) return withNames(readRecord(DRAWINGS_INDEX_KEY, browserIndex) ?? []);
  const { ok, error, list = [] } = askFiles('listDrawings');
  if (!ok) throw new Error(error);
  return list.map((entry) => ({ ...entry, title: titleOf(entry.name) }));
}

/** People know a drawing by the day and the hour at which they saved it. */
function titleOf(name: string): string {
  const ts = drawingTs(name);
  if (!ts) return name.replace('.png', '');
  return dayAndTime(new Date(Number(ts)));
}

const browserIndex = listOf(
  v.looseObject({
    name: maybe(v.string()),
    title: v.fallback(v.string(), ''),
    thumb: v.fallback(v.nullable(v.string()), null),
    mtime: maybe(v.number()),
  }),
);

/** Entries of older forms had no name; new ones come first, so their place from the end names them. */
const withNames = (entries: v.InferOutput<typeof browserIndex>) =>
  entries.map((entry, index) => ({ ...entry, name: entry.name ?? `older_${entries.length - index}` }));

/** Changes the list of a plain browser. Throws when there is no room, and the old list stays. */
function changeBrowserDrawings(change: (drawings: SavedDrawing[]) => SavedDrawing[]): void {
  const changed = changeRecord(DRAWINGS_INDEX_KEY, browserIndex, (known) =>
    change(withNames(known ?? [])).map((drawing) => ({ ...drawing })),
  );
  if (!changed) throw new Error('浏览器存储空间不足');
}

/** Null when the drawing has none that can be read. */
export function restoreDrawingMeta(ts: string): DrawingMeta | null {
  return (USE_FILE_STORAGE && metaFromFiles(ts)) || parseMeta(readText(metaKey(ts)));
}

/** A plain browser keeps the metadata in its list, and once kept it under a key of its own. */
export function metaOf({ name, meta }: SavedDrawing): DrawingMeta | null {
  const ts = drawingTs(name);
  return (meta ? readMeta(meta) : null) ?? (ts ? restoreDrawingMeta(ts) : null);
}

function metaFromFiles(ts: string): DrawingMeta | null {
  try {
    const { ok, data } = askFiles('loadMeta', metaFile(ts));
    return ok ? parseMeta(data) : null;
  } catch (error) {
    console.warn('[drawings]', error);
    return null;
  }
}

function parseMeta(text: string | null | undefined): DrawingMeta | null {
  try {
    return text ? readMeta(JSON.parse(text)) : null;
  } catch {
    return null;
  }
}

/** Writes or replaces the metadata file of a drawing. Throws when the phone refuses. */
export function saveDrawingMeta(ts: string, meta: DrawingMeta): void {
  const { ok, error } = askFiles('saveMeta', metaFile(ts), JSON.stringify(plainMeta(meta)));
  if (!ok) throw new Error(error);
}

function deleteDrawingMeta(ts: string): void {
  try {
    if (USE_FILE_STORAGE) askFiles('deleteMeta', metaFile(ts));
  } catch (error) {
    console.warn('[drawings]', error);
  }
  removeText(metaKey(ts));
}

/** Saves a drawing's picture with its thumbnail. False when the phone refuses the picture, after telling the user. */
export function saveDrawingPicture(ts: string, canvas: HTMLCanvasElement, png: string): boolean {
  const { ok, error } = askFiles('saveDrawing', drawingName(ts), png);
  if (!ok) {
    alert(`保存失败: ${error}`);
    return false;
  }
  try {
    // Without a thumbnail the lists show the picture itself.
    const thumb = askFiles('saveThumb', `drawing_${ts}_thumb.jpg`, thumbnailOf(canvas));
    if (!thumb.ok) console.warn('[drawings]', thumb.error);
  } catch (error) {
    console.warn('[drawings]', error);
  }
  return true;
}

export function thumbnailOf(canvas: HTMLCanvasElement): string {
  const scale = Math.min(THUMB_SIDE / canvas.width, THUMB_SIDE / canvas.height, 1);
  const thumb = document.createElement('canvas');
  thumb.width = Math.max(1, Math.round(canvas.width * scale));
  thumb.height = Math.max(1, Math.round(canvas.height * scale));
  const context = thumb.getContext('2d') as CanvasRenderingContext2D;
  context.fillStyle = '#fff';
  context.fillRect(0, 0, thumb.width, thumb.height);
  context.drawImage(canvas, 0, 0, thumb.width, thumb.height);
  return thumb.toDataURL('image/jpeg', 0.7);
}

export function addToBrowser(ts: string, canvas: HTMLCanvasElement, meta: DrawingMeta): void {
  const entry: SavedDrawing = {
    name: drawingName(ts),
    thumb: thumbnailOf(canvas),
    title: titleOf(drawingName(ts)),
    mtime: Number(ts),
    // A few photos would fill the browser's storage.
    meta: plainMeta({ ...meta, photo: undefined }),
  };
  changeBrowserDrawings((drawings) => [entry, ...drawings.filter(({ name }) => name !== entry.name)]);
}

/** Deletes a drawing at once; nothing happens when it is gone already. */
export function deleteDrawing(name: string): void {
  const drawings = loadSavedDrawings();
  const drawing = drawings.find((entry) => entry.name === name);
  if (!drawing) return;
  try {
    if (drawing.path) {
      const { ok, error } = askFiles('deleteDrawing', drawing.path);
      if (!ok) {
        alert(`删除失败: ${error}`);
        return;
      }
    } else changeBrowserDrawings((all) => all.filter((entry) => entry.name !== name));
    const ts = drawingTs(name);
    if (ts) {
      deleteDrawingMeta(ts);
      beadingRun.progress.delete(ts);
      if (ts === beadingRun.kept?.ts) beadingRun.kept = null;
    }
  } catch (error) {
    alert(`删除出错: ${(error as Error).message}`);
    return;
  }
  announceDrawings();
}

/** The drawings' thumbnails in order. */
export async function loadFilesAsDataUrls(drawings: SavedDrawing[]): Promise<string[]> {
  const pace = createPace();
  const pictures: string[] = [];
  for (const drawing of drawings) {
    pictures.push(loadThumbnail(drawing));
    await pace();
  }
  return pictures;
}

/** The address of a drawing's thumbnail, of its picture where it has none; empty when it can't be loaded. */
export function loadThumbnail({ thumb, path }: SavedDrawing): string {
  if (!USE_FILE_STORAGE) return thumb ?? '';
  const file = thumb || path;
  try {
    return (file && askFiles('loadDrawing', file).dataUrl) || '';
  } catch {
    return '';
  }
}

/** Tells every list of drawings that one has come, gone or changed. */
export function announceDrawings(): void {
  document.dispatchEvent(new Event('drawingsChanged'));
}
