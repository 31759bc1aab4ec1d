import { beginNewPicture, exitPixelMode, patternCanvas, showEditor } from '../../canvas/canvas.ts';
import { openPicture } from '../../canvas/open-picture.ts';
import { editor, type FilterPicture, type Look, type SavedLook } from '../../canvas/state.ts';
import { albumPickAsFile } from '../../shell/album-picker.ts';
import { assign } from '../../shell/assign.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { byId } from '../../shell/dom.ts';
import { type Picture, pictureSize, readableCanvas } from '../../shell/picture.ts';
import { services } from '../../shell/services.ts';
import { isFlat, setFilterPicture, showLook, slotsFromColours, withWholePicture } from './look.ts';

const LONGEST_SIDE = 800;

function fitSides({ width, height }: { width: number; height: number }) {
  const scale = Math.min(1, LONGEST_SIDE / width, LONGEST_SIDE / height);
  // The thinnest strip still has a row of pixels.
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

function readPixels(picture: Picture): FilterPicture {
  const { width, height } = fitSides(pictureSize(picture));
  const context = readableCanvas(width, height);
  context.drawImage(picture, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** Loads a photo file and shows it in four colours. */
export function loadFilterPicture(file: File): Promise<void> {
  const prepare = async (picture: Picture) => {
    const pixels = readPixels(picture);
    return () => openInEditor(pixels, 'fourcolor');
  };
  return openPicture(file, '滤镜处理中...', prepare, '图片读取失败，请重试');
}

/** Lets the user pick another photo from the album. */
export function pickFilterPicture(): void {
  albumPickAsFile((file) => {
    if (file) void loadFilterPicture(file);
  });
}

async function openInEditor(picture: FilterPicture, look: Look, prepare = () => {}): Promise<void> {
  beginNewPicture();
  exitPixelMode();
  setFilterPicture(picture);
  editor.look = look;
  prepare();
  showEditor();
  byId('controlArea', HTMLElement).hidden = true;
  setBodyState('filter-mode', true);
  await showLook();
}

/** Opens a saved drawing in the colours and parts that it had. */
async function reopenLook({ look, photo: kept, colours, picture }: SavedLook): Promise<void> {
  const photo = kept && 'data' in kept ? kept : kept && readPixels(kept);
  const { width, height } = pictureSize(picture);
  const context = readableCanvas(width, height);
  context.drawImage(picture, 0, 0);
  const saved = context.getImageData(0, 0, width, height);
  await openInEditor(photo ?? saved, look, () => {
    if (!isFlat(look) || colours.length === 0) return;
    const slots = photo && slotsFromColours(saved, photo, colours);
    // A fill picture's colours belong to its parts.
    if (slots || look === 'fourcolor') assign(editor.flats[look], { slots, colours: [...colours] });
  });
  // The editor has no controls for the many colours of a fill picture.
  if (look === 'fill') services.openDrawPage?.();
}

/** Forgets the loaded photo, with all that was made of it. */
export function exitFilter(): void {
  if (!editor.filterPicture) return;
  setFilterPicture(null);
  assign(patternCanvas(), { width: 0, height: 0 });
}

export function startFilters(): void {
  assign(services, { exitFilter, reopenLook, withWholePicture });
}
