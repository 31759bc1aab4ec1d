import { PALETTES } from '../palettes.ts';

Object.assign(window, { BRAND_PALETTES: PALETTES });
