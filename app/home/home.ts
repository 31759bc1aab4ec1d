import { processImage } from '../canvas/convert.ts';
import { processPixelImage } from '../canvas/pixel-import.ts';
import { editor } from '../canvas/state.ts';
import { albumPickAsFile } from '../shell/album-picker.ts';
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

const PANELS: Record<string, () => void> = {
  recognizePanel: () => services.openChartSource?.(),
  photoUploadPanel: () => unlessJustPressed(() => services.openPhotoPage?.()),
  calligraphyPanel: () => openArea(services.openCalligraphyPage),
  filterPanel: () => openArea(services.openDrawPage),
  communityPanel: () => openArea(services.openCommunity),
  gridHelperPanel: () => openArea(services.openGridPage),
  pixelUploadPanel: () => unlessJustPressed(() => albumPickAsFile(processPixelImage)),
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
  takeFilesFrom('fileInput', processImage);
  takeFilesFrom('pixelFileInput', processPixelImage);
  startUploadArea();
}

function takeFilesFrom(id: string, use: (file: File | undefined) => unknown): void {
  const input = byId(id, HTMLInputElement);
  input.addEventListener('change', () => {
    editor.cooldownUntil = Date.now() + 800;
    void use(input.files?.[0]);
    input.value = ''; // or the same file couldn't be chosen again
  });
}

/** Blank space between the panels takes a photo as well: by a press, or dropped onto it. */
function startUploadArea(): void {
  const area = byId('uploadArea', HTMLElement);
  area.addEventListener('click', ({ target }) => {
    if (inBodyState('home-tab') || inBodyState('has-canvas') || editor.sourceImage) return;
    if ((target as Element).closest('button, input, .hero, #connectCard, #myDrawings')) return;
    unlessJustPressed(() => albumPickAsFile(processImage));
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
