/*
 * Runs the photo page: it takes a picture from the album, shows the pattern made of it with its
 * counts, and leads on to saving, sharing and beading. What it shows comes from the shared editor
 * state, and gridColorsChanged tells it when to look again: just the painted cells during a
 * stroke, everything otherwise. Between visits it keeps only leftPhoto, which closing the page
 * takes and opening it puts back into the editor. startPhoto wires the buttons and offers the ways
 * to open the page through services.
 */
import { html, render } from 'lit-html';
import { beadingRun, startBeading } from '../canvas/beading-run.ts';
import { toggleGrid } from '../canvas/canvas.ts';
import { colourRow } from '../canvas/colour-row.ts';
import { isConverting, processImage } from '../canvas/convert.ts';
import type { PaintedCells } from '../canvas/edit.ts';
import { readThreshold } from '../canvas/merge-dialog.ts';
import { type PhotoInHand, photoInHand, reopenPhoto } from '../canvas/photo-in-hand.ts';
import { mergeAllBelowThreshold } from '../canvas/recolour.ts';
import { resetPhotoSession } from '../canvas/reset.ts';
import { editor } from '../canvas/state.ts';
import { askFiles } from '../drawings/files.ts';
import { mayDropWork, saveDrawing } from '../drawings/save.ts';
import { loadSavedDrawings } from '../drawings/store.ts';
import { beadTotal, byCount } from '../pattern/counts.ts';
import { albumPickAsFile } from '../shell/album-picker.ts';
import { assign } from '../shell/assign.ts';
import { byId, onPress, onSinglePress, showPressed } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { chosenOption, startPickSheet } from './pick-sheet.ts';
import { drawPainted, drawPreview, hasImage } from './preview.ts';
import { closeTools, startPreviewEdit } from './preview-edit.ts';

/** The photo that the page was left with. */
let leftPhoto: PhotoInHand | null = null;

/** Shows the photo that the page was left with, or starts anew. */
function openPhotoPage(): void {
  // The same source image means that the editor still holds this photo, so the snapshot is taken
  // again. If another picture has been opened since, the older snapshot stands. An absent image is
  // ruled out first, as two absent ones would pass for the same photo.
  const { sourceImage } = editor;
  // A size chosen on the way out has been converted meanwhile.
  if (sourceImage && sourceImage === leftPhoto?.state.sourceImage) leftPhoto = photoInHand() ?? leftPhoto;
  // Comes before reopenPhotoPage, whose syncAll reads the editor and the selects as they are by
  // then.
  if (leftPhoto) reopenPhoto(leftPhoto);
  else resetPhotoSession();
  reopenPhotoPage();
  document.querySelector('#photoPage .scroll')?.scrollTo(0, 0);
}

/**
 * Opens the page on whatever the editor holds now; unlike openPhotoPage it does not put leftPhoto
 * back.
 */
function reopenPhotoPage(): void {
  closeTools();
  openLayer('photoPage');
  // The threshold starts out as the one shown in the editor, and is read from this field again
  // when merging.
  byId('phMergeInput', HTMLInputElement).value = byId('mergeThresholdDisplay', HTMLElement).textContent;
  syncAll();
}

/**
 * Keeps the photo only if the page is open and has a picture, so closing twice or closing an empty
 * page does not overwrite the earlier one. The pick sheet and the tools are layers of their own
 * and have to be closed too.
 */
export function closePhotoPage(): void {
  if (isLayerOpen('photoPage') && hasImage()) leftPhoto = photoInHand();
  closeLayer('photoPage');
  closeLayer('phPickMask');
  closeTools();
}

const show = (id: string, text: string): void => {
  byId(id, HTMLElement).textContent = text;
};

/**
 * Brings the three choices up to date as well as the pattern, for whenever either may have
 * changed.
 */
function syncAll(): void {
  const size = chosenOption('size').value;
  show('phSizeVal', `${size}×${size}`);
  show('phBrandVal', chosenOption('brand').text.split(' ')[0]);
  show('phPaletteVal', chosenOption('palette').text);
  syncPattern();
}

/** Shows the pattern as it is now; the page keeps none of its own. */
function syncPattern(): void {
  // True as soon as there is a picture, even before it has a pattern. The preview then shows the
  // picture itself, and the counts show dashes.
  const isShown = hasImage();
  byId('phEmptyCard', HTMLElement).hidden = isShown;
  byId('phPreviewCard', HTMLElement).hidden = !isShown;
  for (const look of ['go', 'small']) byId('phCalcBtn', HTMLElement).classList.toggle(look, isShown);
  byId('phCalcBtn', HTMLElement).classList.toggle('quiet', !isShown);
  showPressed(byId('phToolGrid', HTMLElement), editor.showGrid);
  if (isShown) drawPreview();
  syncCounts();
}

/**
 * Separate from syncPattern, so that a stroke can refresh the numbers without having the whole
 * preview drawn again.
 */
function syncCounts(): void {
  const pattern = editor.currentPixelData;
  show('phStatTotal', pattern ? `${beadTotal(pattern.colorMap).toLocaleString()}粒` : '—');
  show('phStatColors', pattern ? `${pattern.colorMap.size}色` : '—');
  show('phStatSize', pattern ? `${pattern.cols}×${pattern.rows}` : '—');
  const colours = pattern ? byCount(pattern.colorMap) : [];
  const nothing = html`<li class="soft none">生成像素稿后显示</li>`;
  // A pattern whose beads have all been erased has an empty list too, and gets the same line as no
  // pattern.
  render(colours.length ? colours.map(row) : nothing, byId('phColorList', HTMLElement));
}

const row = colourRow({
  text: ({ name, hex, count }, isOn) => html`
    <b>${name || hex}</b><span class="soft num">${count}粒</span>${isOn ? html`<span class="tag">高亮</span>` : ''}`,
  button: 'btn quiet',
  merge: '合并',
  replace: '替换',
});

function chooseImage(): void {
  closeTools();
  albumPickAsFile(async (file) => {
    // Asked only once a file has been picked, so backing out of the album raises no question about
    // unsaved work.
    if (!file || !mayDropWork()) return;
    await processImage(file);
    syncAll();
  });
}

const sayConverting = () => myToast('像素稿生成中，请稍候再点');

/** Runs an action on the pattern that the page's choices lead to, or says what is missing. */
const withImage =
  (action: () => void, missing = '请先选择图片') =>
  () => {
    // Checked at each press, not when the button is wired. A missing picture is named first, then
    // a running conversion, during which the pattern may still be that of the earlier choices.
    if (!hasImage()) myToast(missing);
    else if (isConverting()) sayConverting();
    else action();
  };

/**
 * Saves first, since the export works on the stored file: the name that saveDrawing returns leads
 * to the entry in the store, and that to the path. Without a bridge nothing is saved either.
 */
function share(): void {
  if (!window.FileBridge) {
    myToast('请在 APP 内使用分享');
    return;
  }
  const saved = saveDrawing();
  const drawing = loadSavedDrawings().find(({ name }) => name === saved);
  // Ends without a toast; a save that failed has already raised an alert.
  if (!drawing?.path) return;
  // The export can fail in two ways, by answering with an error or by throwing, and either one
  // ends in a toast.
  try {
    const { ok, error } = askFiles('exportToGallery', drawing.path, drawing.name);
    myToast(ok ? '已导出到相册，可从相册分享' : `导出失败: ${error}`);
  } catch (error) {
    console.warn('[photo]', error);
    myToast('导出出错');
  }
}

function calculate(): void {
  // withImage lets a picture through when no conversion is running, which does not yet mean that
  // it has a pattern.
  if (!editor.currentPixelData) {
    sayConverting();
    return;
  }
  // Closed before the beading begins, so that leftPhoto is taken while the editor still holds the
  // photo as it was left.
  closePhotoPage();
  beadingRun.isFromPhoto = true;
  startBeading();
}

export function startPhoto(): void {
  assign(services, { openPhotoPage, reopenPhotoPage });
  onPress('photoPageBack', () => {
    // Must come first: it takes the snapshot that the next visit starts from, before the editor is
    // left.
    closePhotoPage();
    services.exitEditorToHome?.(false);
  });
  onPress('phCalcBtn', withImage(calculate));
  onPress('phEmptyCard', chooseImage);
  onPress('phRechooseBtn', chooseImage);
  onPress('phToolGrid', () => {
    toggleGrid();
    syncPattern();
  });
  onPress(
    'phToolSave',
    withImage(() => saveDrawing()),
  );
  onPress(
    'phToolDraft',
    withImage(() => saveDrawing('✅ 已暂存到草稿箱', { draft: true })),
  );
  onSinglePress('phToolShare', withImage(share));
  // The threshold is read at the press and is at least 1, so an entry of 0 merges as 1 does, while
  // 5 stays 5.
  const merge = () =>
    mergeAllBelowThreshold(Math.max(1, readThreshold(byId('phMergeInput', HTMLInputElement))));
  onPress('phMergeBtn', withImage(merge, '生成像素稿后才可合并'));
  startPickSheet(syncAll);
  startPreviewEdit();
  document.addEventListener('gridColorsChanged', (event) => {
    // Nothing is lost by skipping this, as opening the page syncs everything.
    if (!isLayerOpen('photoPage')) return;
    const { detail: painted } = event as CustomEvent<PaintedCells | undefined>;
    if (painted) {
      drawPainted(painted);
      syncCounts();
    } else syncAll(); // undo may have changed the choices
  });
}
