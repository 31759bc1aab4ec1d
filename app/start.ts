import './look/tokens.css';
import './look/pieces/base.css';
import './look/pieces/marks.css';
import './look/pieces/controls.css';
import './look/pieces/page.css'; // after what stands on pages, whose places it decides
import './look/pieces/sheets.css';
import './look/icons.css';
import './shell/start.ts'; // before the areas, whose styles build on the frame's
import { ACCOUNT } from './account/start.ts';
import { BEADING } from './beading/start.ts';
import { CANVAS } from './canvas/start.ts';
import { COMMUNITY } from './community/start.ts';
import { CREATIVE } from './creative/start.ts';
import { DEPOT } from './depot/start.ts';
import { DRAWINGS } from './drawings/start.ts';
import { EDITOR } from './editor/start.ts';
import { FULLSCREEN } from './fullscreen/start.ts';
import { HOME } from './home/start.ts';
import { PAGES } from './pages.ts';
import { PHOTO } from './photo/start.ts';
import { PROJECTOR } from './projector/start.ts';
import { RECOGNITION } from './recognition/start.ts';
import { startBackRouter } from './shell/back-router.ts';
import { startSplash } from './shell/splash/splash.ts';
import { SHELL } from './shell/start.ts';

const revealPage = () => document.body.classList.add('revealed');

function startServiceWorker(): void {
  if (!('serviceWorker' in navigator) || !import.meta.env.PROD) return;
  navigator.serviceWorker.register('./sw.js').catch(() => {});
}

/** The areas, each with its screens in page order. What shows the page comes last, when everything is bound. */
const AREAS = [
  SHELL,
  HOME,
  CANVAS,
  EDITOR,
  PHOTO,
  FULLSCREEN,
  RECOGNITION,
  DEPOT,
  BEADING,
  DRAWINGS,
  CREATIVE,
  PROJECTOR,
  COMMUNITY,
  ACCOUNT,
  [() => startBackRouter(PAGES), revealPage, startSplash, startServiceWorker],
];

// Each screen starts on its own: one that fails leaves the others running.
for (const start of AREAS.flat()) {
  try {
    start();
  } catch (error) {
    console.error('[start]', start.name, error);
  }
}
