import './layers.css';
import './frame.css';
import './feedback.css';
import './loading.css';
import './splash/splash.css';
import './tabs/tabs.css';
import { startAlbumPicker } from './album-picker.ts';
import { startDoubleTap } from './double-tap.ts';
import { startFeedback } from './feedback.ts';
import { startFocus } from './focus.ts';
import { startTabs } from './tabs/tabs.ts';
import { startUpdate } from './update.ts';
import { startVersionLabels } from './version.ts';

export const SHELL = [
  startDoubleTap,
  startFeedback,
  startFocus,
  startAlbumPicker,
  startTabs,
  startVersionLabels,
  startUpdate,
];
