import { services } from '../shell/services.ts';
import { saveBeadingState } from './beading-save.ts';
import { startDrawingsPage } from './page.ts';
import { startDrawingsStrip } from './strip.ts';

export function startDrawings(): void {
  services.saveBeadingState = saveBeadingState;
  startDrawingsStrip();
  startDrawingsPage();
}
