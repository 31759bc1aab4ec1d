import type { CalligraphySheet, SavedLook } from '../canvas/state.ts';
import type { CommunityItem } from '../community/item.ts';
import type { BeadingOptions, BeadingProgress } from '../pattern/beading.ts';
import type { ColorMap } from '../pattern/types.ts';

/**
 * What the app's areas offer each other. Each area fills in its part when it starts; callers write
 * `services.openDrawPage?.()`, so an area that is absent is simply not called.
 */
export interface Services {
  // Shell
  /** Back to the home tab, with everything closed that lies on it. */
  resetBottomTab(): void;
  /** Loads the home banners unless they are there, and lets them turn again. */
  refreshBanner(): void;
  checkOtaUpdate(manual: boolean): void;
  openGuide(): void;

  // Pattern and drawings
  /** Leaves whatever is being edited for the clean home; `skipTabReset` when the caller picks the tab itself. */
  exitEditorToHome(skipTabReset: boolean): void;
  /** Starts a new pattern from a photo. */
  openPhotoPage(): void;
  /** The photo page as it was left, with its picture and pattern. */
  reopenPhotoPage(): void;
  /**
   * Saves how far the beading has come, with its pattern. `quietly` says nothing where a saved beading is only renewed.
   * False when it could not be saved, which the user has been told.
   */
  saveBeadingState(progress: BeadingProgress, quietly?: boolean): boolean;
  /** Does beforehand what would hold the page up at a run's first save. */
  prepareBeadingSave(isMirrored: boolean): Promise<void>;
  /** Keeps what people have changed and not saved as a draft. False when the phone refuses, which they have been told. */
  keepUnsavedWork(): boolean;
  renderMyDrawings(): void;
  showMyDrawingsPage(): void;

  // Full screen
  /** Shows the canvas full screen, whatever it holds. */
  openFullscreen(): void;
  /** Fits the canvas into the window again, after its picture or the panels around it have changed. */
  fitCanvasToScreen(): void;
  /** Places the canvas after a change of its scale or pan. */
  applyTransform(): void;

  // Beading guide
  /** Opens the guide on the current pattern. */
  openBeadingPage(options?: BeadingOptions): void;

  // Projector
  /** From the beading guide to the projector's control page, by way of its connection code when needed. */
  projectBeading(): void;
  /** Calls `proceed` once a projector is connected, at once when the phone can't read its code. */
  connectProjector(proceed: () => void): void;
  /** Whoever asked for it has left the page that would have gone on. */
  stopWaitingForProjector(): void;
  /** A new picture starts flat and centred: forgets the warp, the pan and what is stored of them. */
  clearKeystoneState(): void;
  exitKeystoneCalibration(save: boolean): void;
  /** Shows the canvas on the corners that the user has set. False when there are none. */
  renderKeystoneWarp(): boolean;
  /** Back to the flat picture, as each new picture of a creative mode starts; home corners and pan stay. */
  dropKeystone(): void;
  /** Sends what the canvas shows to the projector. */
  sendFrame(): unknown;

  // Recognition
  /** Makes a pattern of the community library the current one; false when parts of it are missing. */
  loadCommunityGrid(grid: unknown): boolean;
  /** Whether what people correct is kept from the recogniser's training. */
  isTrainingRefused(): boolean;
  refuseTraining(isRefused: boolean): void;
  /** The choice of where a pattern comes from; after a chart that could not be read it says where photos belong. */
  openChartSource(options?: { afterFailure: boolean }): void;
  /** After an undo: the colour check, when it is open, shows the pattern as it is now. */
  refreshColourCheck(): void;
  /** Opens the colour check of a pattern that was put away while cells of its chart were unread. */
  goOnReviewing(): void;
  /** Forgets the chart that was read, before a new creation. */
  resetRecognition(): void;

  // Creative modes
  openGridPage(): void;
  openDrawPage(): void;
  /** With its text and preview emptied. */
  openCalligraphyPage(): void;
  /** Forgets the photo that is loaded for drawing. */
  exitFilter(): void;
  /** Opens a saved drawing with the look and the colours that it had. */
  reopenLook(saved: SavedLook): Promise<void>;
  /** Runs an action while the canvas shows all colours of a picture that is painted one by one. */
  withWholePicture(action: () => void): void;
  /** Opens a saved calligraphy sheet, to be adjusted. */
  reopenSheet(sheet: CalligraphySheet): void;
  /** Ends the painting colour by colour: the picture is whole again, and no colour done. */
  endColouring(): void;

  // Depot and consumption
  openDepot(): void;
  openBeadPlan(): void;
  /** Compares a list of colours that came without a pattern with the stock. */
  openBeadList(colours: ColorMap): void;

  // Profile and community
  refreshMyPage(): void;
  /** The account's dialog, signing in with a password unless another mode is asked for; once signed in, it calls `goOn`. */
  openSignIn(mode?: 'pwd' | 'code' | 'register' | 'reset', goOn?: () => void): void;
  openCreatorPage(): void;
  /** The community list as a page of its own. */
  openCommunity(): void;
  /** The community list as the content of its tab. */
  openCommunityTab(): void;
  openCommunityPattern(item: CommunityItem): void;
}

export const services: Partial<Services> = {};
