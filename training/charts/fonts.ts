import { existsSync, readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { GlobalFonts } from '@napi-rs/canvas';

/** One weight of a font family, as the canvas names it. */
export interface Face {
  family: string;
  weight: number;
}

/** Titles and watermarks are Chinese; a face without those characters falls back to one of these. */
const CHINESE = '"Noto Sans CJK SC", "WenQuanYi Micro Hei", sans-serif';

export const cssFont = ({ family, weight }: Face, size: number): string =>
  `${weight} ${size}px "${family}", ${CHINESE}`;

/** Never trained on, so that what is measured with them holds for the fonts of charts nobody has seen yet. */
const HELD_OUT = /manrope|comic|^free/i;

const file = (path: string): string => fileURLToPath(import.meta.resolve(`@fontsource/${path}`));

/** Registers a font file under a name of its own, since files often disagree about family and weight. */
function registerFace(path: string, family: string, weight: number): Face {
  const name = `${family} ${weight}`;
  if (!GlobalFonts.has(name)) GlobalFonts.registerFromPath(path, name);
  return { family: name, weight: 400 };
}

/** The faces of test and benchmark charts. */
export function heldOutFaces(): Face[] {
  return [
    ...[500, 700, 800].map((weight) =>
      registerFace(file(`manrope/files/manrope-latin-${weight}-normal.woff2`), 'Manrope', weight),
    ),
    registerFace(file('comic-neue/files/comic-neue-latin-700-normal.woff2'), 'Comic Neue', 700),
  ];
}

/** Families that pattern apps really use; the rest only teaches that letters come in many shapes. */
const COMMON =
  /^(DejaVu Sans|Liberation Sans|Nimbus Sans|TeX Gyre Heros|Roboto|Open Sans|Lato|Noto Sans|Noto Sans CJK SC|Noto Sans CJK JP|NanumGothic|WenQuanYi Micro Hei|WenQuanYi Zen Hei|Inter|VL Gothic|IPAexGothic|BIZ UDPGothic|Mplus 1p)$/;
/** Symbols and other scripts, and programmers' faces, whose crossed-out 0 looks like the 8 of all others. */
const UNFIT = /^noto|^d050000l|symbol|math|emoji|music|code|coding|hack|inconsolata/i;

/** All upright faces at hand that charts might be printed with, common ones several times. */
export function trainingFaces(): Face[] {
  const installed = GlobalFonts.families.flatMap(({ family, styles }) => {
    const common = COMMON.test(family);
    if (HELD_OUT.test(family) || (UNFIT.test(family) && !common)) return [];
    const weights = new Set(styles.filter(({ style }) => style === 'normal').map(({ weight }) => weight));
    const faces = [...weights].filter((weight) => weight >= 300).map((weight) => ({ family, weight }));
    return common ? Array.from({ length: 4 }, () => faces).flat() : faces;
  });
  return [...installed, ...webFaces()];
}

const WEB_FONTS = new URL('../fonts/node_modules/@fontsource/', import.meta.url);

/** The faces that `training/fonts/package.json` names, where they are installed. */
function webFaces(): Face[] {
  if (!existsSync(WEB_FONTS)) return [];
  return readdirSync(WEB_FONTS).flatMap((family) => {
    if (HELD_OUT.test(family)) throw new Error(`${family} must stay out of training`);
    if (UNFIT.test(family)) return [];
    return [400, 500, 700].flatMap((weight) => {
      const path = new URL(`${family}/files/${family}-latin-${weight}-normal.woff2`, WEB_FONTS);
      return existsSync(path) ? [registerFace(fileURLToPath(path), family, weight)] : [];
    });
  });
}
