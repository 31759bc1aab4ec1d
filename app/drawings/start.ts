import './drawings.css';
import { startDrawings } from './drawings.ts';

export const DRAWINGS = [startDrawings];
