import { beadingRun } from '../canvas/beading-run.ts';
import type { BeadingProgress, BeadingSession } from '../pattern/beading.ts';
import { drawBeads } from '../pattern/draw-beads.ts';
import { strokeGrid } from '../pattern/draw-pattern.ts';
import type { PixelData } from '../pattern/types.ts';
import { myToast } from '../shell/feedback.ts';
import { encodeAside, encodePicture, readableCanvas } from '../shell/picture.ts';
import { USE_FILE_STORAGE } from './files.ts';
import type { DrawingMeta } from './meta.ts';
import { announceDrawings, restoreDrawingMeta, saveDrawingMeta, saveDrawingPicture } from './store.ts';

const CELL = 16;

/** Saves how far a beading has come: the first time as a new drawing, then into the same. */
export function saveBeadingState(progress: BeadingProgress, quietly = false): boolean {
  const { session } = beadingRun;
  if (!USE_FILE_STORAGE || !session) {
    myToast(USE_FILE_STORAGE ? '图纸数据缺失，无法保存' : '预览模式不支持保存');
    return false;
  }
  const isFirst = !beadingRun.kept?.progress;
  // Once its picture is saved, the run has its drawing: should the progress fail now, the next save mends it.
  beadingRun.drawingTs ??= addDrawing(session, progress.mirrored);
  if (!beadingRun.drawingTs) return false;
  let isSaved = false;
  try {
    saveProgress(beadingRun.drawingTs, session, progress);
    isSaved = true;
    if (isFirst) myToast('✅ 已保存，图纸标记为「拼豆中」');
    else if (!quietly) myToast('✅ 拼豆进度已更新');
  } catch (error) {
    console.warn('[drawings]', error);
    myToast('进度保存失败');
  }
  if (isFirst) announceDrawings();
  return isSaved;
}

/** The new drawing's picture, when it was encoded beforehand. */
let prepared: { session: BeadingSession; canvas: HTMLCanvasElement; png: string } | null = null;

/** Has a new drawing's picture ready for its first save: encoding that of a large pattern would hold the page up. */
export async function prepareBeadingSave(isMirrored: boolean): Promise<void> {
  const { session, drawingTs } = beadingRun;
  if (!USE_FILE_STORAGE || !session || drawingTs) return;
  try {
    const canvas = plainPicture(unmirroredPattern(session, isMirrored));
    const png = await encodeAside(canvas, 'image/png');
    // Whoever left meanwhile had it saved on the way out.
    if (beadingRun.session === session && !beadingRun.drawingTs) prepared = { session, canvas, png };
  } catch (error) {
    console.warn('[drawings]', error);
  }
}

/** The new drawing's time; null when it could not be made, which the user has been told. */
function addDrawing(session: BeadingSession, isMirrored: boolean): string | null {
  if (prepared?.session !== session) prepared = null;
  const canvas = prepared?.canvas ?? plainPicture(unmirroredPattern(session, isMirrored));
  const png = prepared?.png ?? encodePicture(canvas);
  prepared = null;
  const ts = String(Date.now());
  try {
    if (png) return saveDrawingPicture(ts, canvas, png) ? ts : null;
    myToast('图纸数据缺失，无法保存');
  } catch (error) {
    alert(`保存出错: ${(error as Error).message}`);
  }
  return null;
}

/** What the drawing's metadata says besides: read again at every save, a large pattern would hold the page up. */
let known: { session: BeadingSession; meta: DrawingMeta } | null = null;

function saveProgress(ts: string, session: BeadingSession, progress: BeadingProgress): void {
  if (known?.session !== session) known = { session, meta: metaBesides(ts, session, progress) };
  const { boardSize, anchorPos } = session;
  saveDrawingMeta(ts, { ...known.meta, inBeading: true, progress, boardSize, anchorPos });
}

/** Without a pattern there it is written anew. */
function metaBesides(ts: string, session: BeadingSession, { mirrored }: BeadingProgress): DrawingMeta {
  const saved = restoreDrawingMeta(ts);
  if (saved?.pixelData) return saved;
  return { mode: 'perler', status: 'draft', pixelData: unmirroredPattern(session, mirrored) };
}

/** The session's pattern as it was before the guide turned it. */
function unmirroredPattern(session: BeadingSession, mirrored: boolean): PixelData {
  const { pixelGrid, colorMap, cols, rows } = session;
  const bead = (hex: string | null) => (hex ? { hex, name: colorMap.get(hex)?.name ?? hex } : null);
  return {
    pixelColors: pixelGrid.map((row) => (mirrored ? [...row].reverse() : row).map(bead)),
    colorMap,
    cols,
    rows,
    cellSize: CELL,
    blockSize: 0,
  };
}

/** The pattern alone, as squares on white. */
function plainPicture(pattern: PixelData): HTMLCanvasElement {
  const context = readableCanvas(pattern.cols * CELL, pattern.rows * CELL);
  drawBeads(context, pattern, { highlight: null, showGrid: false, areRound: false });
  context.strokeStyle = 'rgba(0,0,0,0.08)';
  strokeGrid(context, pattern, 1, 0.5);
  return context.canvas;
}
