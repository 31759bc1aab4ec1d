import './guide.css';
import './sheets.css';
import { startBeadingGuide } from './guide.ts';

export const BEADING = [startBeadingGuide];
