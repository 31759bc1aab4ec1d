import './editor.css';
import { startColours } from './colours.ts';
import { startConversion } from './convert.ts';
import { startTools } from './tools.ts';

export const EDITOR = [startColours, startTools, startConversion];
