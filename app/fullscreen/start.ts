import './fullscreen.css';
import './same-screen.css';
import { startBeadList } from './bead-list.ts';
import { startHideButton } from './hide-button.ts';
import { startLeaving } from './leave.ts';
import { startSameScreen } from './same-screen.ts';
import { startFullscreen } from './view.ts';

export const FULLSCREEN = [startFullscreen, startLeaving, startSameScreen, startBeadList, startHideButton];
