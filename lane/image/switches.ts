import { number, presence, text } from '../core/switch-forms.ts';

/** Decoding pictures. */
export const IMAGE_SWITCHES = {
  MAX_LONG_EDGE: number(3000),
  JPEG_MAX_MEM_MB: number(512),
  DOWNSCALE_AREA: text('auto'),
  USE_SHARP: presence,
};
