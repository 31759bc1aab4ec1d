import './look/tokens.css';
import './look/pieces.css';
import './look/icons.css';
import './shell/layers.css';
import './shell/frame.css';
import './shell/feedback.css';
import './shell/loading.css';
import './shell/splash/splash.css';
import './shell/tabs/tabs.css';
import './home/home.css';
import './home/banner/banner.css';
import './home/tutorial/tutorial.css';
import './pattern/editor/editor.css';
import './pattern/photo/photo.css';
import './pattern/fullscreen/fullscreen.css';
import './pattern/fullscreen/same-screen.css';
import './projector/control/page.css';
import './projector/control/panels.css';
import './projector/cast/cast-bar.css';
import './projector/pan-pad.css';
import './projector/keystone/keystone.css';
import './pattern/drawings/drawings.css';
import './beading/guide.css';
import './beading/sheets.css';
import './recognition/source/source.css';
import './recognition/check-grid/check-grid.css';
import './recognition/colour-check/colour-check.css';
import './recognition/read-fail/read-fail.css';
import { startBeadingGuide } from './beading/guide.ts';
import { startBanner } from './home/banner/banner.ts';
import { startHome } from './home/home.ts';
import { startTutorial } from './home/tutorial/tutorial.ts';
import { PAGES } from './pages.ts';
import { startAlbumPicker } from './pattern/album-picker.ts';
import { startDrawings } from './pattern/drawings/drawings.ts';
import { startPatternCanvas } from './pattern/editor/canvas.ts';
import { startColourPicker } from './pattern/editor/colour-picker.ts';
import { startColours } from './pattern/editor/colours.ts';
import { startConversion } from './pattern/editor/convert.ts';
import { startMergeDialog } from './pattern/editor/merge-dialog.ts';
import { startTools } from './pattern/editor/tools.ts';
import { startBeadList } from './pattern/fullscreen/bead-list.ts';
import { startHideButton } from './pattern/fullscreen/hide-button.ts';
import { startLeaving } from './pattern/fullscreen/leave.ts';
import { startSameScreen } from './pattern/fullscreen/same-screen.ts';
import { startFullscreen } from './pattern/fullscreen/view.ts';
import { startPhoto } from './pattern/photo/photo.ts';
import { startCast } from './projector/cast/cast.ts';
import { startProjectorPage } from './projector/control/page.ts';
import { startProjectorGates } from './projector/gates.ts';
import { startKeystoneCalibration } from './projector/keystone/calibration.ts';
import { startKeystone } from './projector/keystone/keystone.ts';
import { startPanPad } from './projector/pan-pad.ts';
import { startFrameSender } from './projector/sender.ts';
import { startRecognition } from './recognition/flow.ts';
import { startChartSource } from './recognition/source/source.ts';
import { startBackRouter } from './shell/back-router.ts';
import { startFeedback } from './shell/feedback.ts';
import { startFocus } from './shell/focus.ts';
import { startSplash } from './shell/splash/splash.ts';
import { startTabs } from './shell/tabs/tabs.ts';
import { startUpdate } from './shell/update.ts';
import { startVersionLabels } from './shell/version.ts';

const revealPage = () => document.body.classList.add('revealed');

function startServiceWorker(): void {
  if (!('serviceWorker' in navigator) || !import.meta.env.PROD) return;
  navigator.serviceWorker.register('./sw.js').catch(() => {});
}

/** In page order. Each starts on its own: one that fails leaves the others running. */
const STARTS = [
  startFeedback,
  startFocus,
  startPatternCanvas,
  startColours,
  startTools,
  startMergeDialog,
  startColourPicker,
  startConversion,
  startAlbumPicker,
  startFullscreen,
  startLeaving,
  startSameScreen,
  startBeadList,
  startHideButton,
  startChartSource,
  startRecognition,
  startBeadingGuide,
  startDrawings,
  startFrameSender,
  startProjectorPage,
  startProjectorGates,
  startKeystone,
  startKeystoneCalibration,
  startPanPad,
  startCast,
  startServiceWorker,
  startTabs,
  startVersionLabels,
  startHome,
  startBanner,
  startUpdate,
  revealPage,
  startPhoto,
  () => startBackRouter(PAGES),
  startTutorial,
  startSplash,
];

for (const start of STARTS) {
  try {
    start();
  } catch (error) {
    console.error('[start]', start.name, error);
  }
}
