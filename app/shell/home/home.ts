/*
 * Takes a picture dropped on the upload area, and marks the area while something is dragged over
 * it.
 */
import { processImage } from '../../pattern/editor/convert.ts';
import { byId } from '../dom.ts';

export function startHome(): void {
  const area = byId('uploadArea', HTMLElement);
  const mark = (on: boolean) => area.classList.toggle('drag-over', on);
  area.addEventListener('dragover', (event) => {
    // Without this the browser refuses the drop, and no `drop` event follows.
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
