import type { CalligraphySheet, FilterKind } from '../pattern/state.ts';

/**
 * What the app's areas offer each other. Each area fills in its part when it starts; callers write
 * `services.openDrawPage?.()`, so an area that is absent is simply not called.
 */
export interface Services {
  // Projector
  clearKeystoneState(): void;

  // Recognition
  openBpSrcPage(): void;
  closeBpSrcPage(): void;

  // Creative modes
  openGridPage(): void;
  closeGridPage(): void;
  openDrawPage(): void;
  closeDrawPage(): void;
  openCalligraphyPage(): void;
  processFilterImage(file: File): void;
  exitFilter(): void;
  renderCalligraphy(sheet: CalligraphySheet, skipFullscreen: boolean, onDone: () => void): void;
  applyFilterRender(filter: FilterKind): void;

  // Depot and consumption
  openBeanDepot(): void;
  openBeadConfirm(): void;

  // Profile and community
  initMyPage(): void;
}

export const services: Partial<Services> = {};
