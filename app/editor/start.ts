/*
 * Gathers the editor's stylesheet and the start functions of its parts.
 */
import './editor.css';
import { startColours } from './colours.ts';
import { startConversionSettings } from './conversion-settings.ts';
import { startTools } from './tools.ts';

export const EDITOR = [startColours, startTools, startConversionSettings];
