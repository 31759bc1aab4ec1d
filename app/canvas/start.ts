/*
 * Loads the dialog styles and lists the canvas starters without calling them.
 */
import './dialogs.css';
import { startPatternCanvas } from './canvas.ts';
import { startColourPicker } from './colour-picker.ts';
import { startMergeDialog } from './merge-dialog.ts';

export const CANVAS = [startPatternCanvas, startMergeDialog, startColourPicker];
