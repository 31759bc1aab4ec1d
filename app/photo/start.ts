/*
 * Brings in the photo page's styles and lists its start function.
 */
import './photo.css';
import { startPhoto } from './photo.ts';

export const PHOTO = [startPhoto];
