import './home.css';
import './banner/banner.css';
import './tutorial/tutorial.css';
import { startBanner } from './banner/banner.ts';
import { startHome } from './home.ts';
import { startTutorial } from './tutorial/tutorial.ts';

export const HOME = [startHome, startBanner, startTutorial];
