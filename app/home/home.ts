import { albumPickAsFile } from '../pattern/album-picker.ts';
import { processImage } from '../pattern/editor/convert.ts';
import { editor } from '../pattern/state.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';
import { openArea } from '../shell/feedback.ts';
import { services } from '../shell/services.ts';

/** Runs an entry unless another one has just been pressed, so that a double tap opens one thing. */
function unlessJustPressed(enter: () => void): void {
  if (Date.now() < editor.cooldownUntil) return;
  editor.cooldownUntil = Date.now() + 1000;
  enter();
}

const pickFor = (use: (file: File) => unknown) => albumPickAsFile((file) => file && void use(file));

const PANELS: Record<string, () => void> = {
  recognizePanel: () => services.openBpSrcPage?.(),
  photoUploadPanel: () => unlessJustPressed(() => services.openPhotoPage?.()),
  calligraphyPanel: () => openArea(services.openCalligraphyPage),
  filterPanel: () => openArea(services.openDrawPage),
  communityPanel: () => openArea(services.openCommunity),
  gridHelperPanel: () => openArea(services.openGridPage),
  pixelUploadPanel: () => unlessJustPressed(() => pickFor((file) => services.processPixelImage?.(file))),
};

const PANEL_OF_CARD = {
  hv2Perler: 'recognizePanel',
  hv2Calli: 'calligraphyPanel',
  hv2Paint: 'filterPanel',
  hv2Grid: 'gridHelperPanel',
};

export function startHome(): void {
  for (const [panel, enter] of Object.entries(PANELS)) onPress(panel, enter);
  for (const [card, panel] of Object.entries(PANEL_OF_CARD)) onPress(card, PANELS[panel]);
  const pixelFile = byId('pixelFileInput', HTMLInputElement);
  pixelFile.addEventListener('change', () => {
    editor.cooldownUntil = Date.now() + 800;
    const [file] = pixelFile.files ?? [];
    pixelFile.value = '';
    if (file) services.processPixelImage?.(file);
  });
  startUploadArea();
}

/** Blank space between the panels takes a photo as well: by a press, or dropped onto it. */
function startUploadArea(): void {
  const area = byId('uploadArea', HTMLElement);
  area.addEventListener('click', ({ target }) => {
    if (inBodyState('home-tab') || inBodyState('has-canvas') || editor.sourceImage) return;
    if ((target as Element).closest('button, input, .hero, #connectCard, #myDrawings')) return;
    unlessJustPressed(() => pickFor(processImage));
  });
  const mark = (on: boolean) => area.classList.toggle('drag-over', on);
  area.addEventListener('dragover', (event) => {
    event.preventDefault();
    mark(true);
  });
  area.addEventListener('dragleave', () => mark(false));
  area.addEventListener('drop', (event) => {
    event.preventDefault();
    mark(false);
    void processImage(event.dataTransfer?.files[0]);
  });
}
