import { softened } from '../../lane/image/soften.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import type { Chart } from './truth.ts';

/** The picture in which the engine looks for a chart's lines: it softens the photographs that it had to set upright. */
export const searchedPicture = ({ picture, truth: { tags } }: Chart): PixelImage =>
  tags.includes('table') || tags.includes('monitor') ? softened(picture) : picture;
