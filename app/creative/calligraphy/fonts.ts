import { myToast } from '../../shell/feedback.ts';

interface CalligraphyFont {
  /** Absent where the face may not be passed on with the app: its sheets are drawn in 楷体. */
  file: string;
  /** The name under which a phone may have the face installed. */
  name?: string;
  /** In the page's list, and in the narrow ones. Without them the font only draws sheets of older drawings. */
  label?: string;
  short?: string;
  /** How far the glyphs are moved down to sit in the middle of their cells, as a share of the font size. */
  lowered?: number;
}

export const CALLIGRAPHY_FONTS: Record<string, CalligraphyFont> = {
  KaiTi: { file: 'KaiTi.ttf', label: '默认（楷体）', short: '楷体' },
  MaShanZheng: {
    file: 'MaShanZheng.ttf',
    name: 'Ma Shan Zheng',
    label: '马山正楷（楷行）',
    short: '马山正楷',
  },
  LongCang: {
    file: 'LongCang.ttf',
    name: 'Long Cang',
    label: '龙藏（行书）',
    short: '龙藏行书',
    lowered: 0.05,
  },
  ZhiMangXing: {
    file: 'ZhiMangXing.ttf',
    name: 'Zhi Mang Xing',
    label: '志莽行（行书）',
    short: '志莽行',
    lowered: 0.05,
  },
  LiuJianMaoCao: {
    file: 'LiuJianMaoCao.ttf',
    name: 'Liu Jian Mao Cao',
    label: '柳建毛草（草书）',
    short: '柳建毛草',
    lowered: 0.05,
  },
  AlimamaDongFangDaKai: {
    file: 'AlimamaDongFangDaKai-Regular.otf',
    name: '阿里妈妈东方大楷',
    label: '阿里妈妈东方大楷',
    short: '东方大楷',
  },
  MoeLI: { file: 'MoeLI.ttf', name: 'TW-MOE-Li', label: '隶书（隸書）', short: '隶书' },
  ChongXiZhuan: {
    file: 'ChongXiZhuan.otf',
    name: '崇羲篆体',
    label: '崇羲篆体',
    short: '崇羲篆体',
    lowered: 0.05,
  },
  HongLeiXing: {
    file: 'HongLeiXing.otf',
    name: '鸿雷行书简体',
    label: '鸿雷行书简体',
    short: '鸿雷行书',
    lowered: 0.08,
  },
  LemiQiuXu: { file: 'LemiQiuXu.ttf', name: '乐米秋叙手书', label: '乐米秋叙手书', short: '乐米秋叙' },
  aoyagireisyosimo: { file: 'aoyagireisyosimo_ttf_2_01.ttf' },
};

/** Offers the fonts in a list, the first one chosen. */
export function fillFontSelect(select: HTMLSelectElement, text: 'label' | 'short'): void {
  for (const [key, font] of Object.entries(CALLIGRAPHY_FONTS)) {
    if (font[text]) select.add(new Option(font[text], key));
  }
}

// A phone's web view falls back to one of its Chinese fonts only when it is named.
const FALLBACKS = ['KaiTi', 'STKaiti', 'Noto Serif CJK SC'];
const KAITI_FALLBACKS = [...FALLBACKS, 'NotoSerifCJK', 'Source Han Serif SC', 'DroidSansFallback'];

/** The families to ask a canvas for, best first. */
export function getFontFamily(key: string): string {
  const font = CALLIGRAPHY_FONTS[key];
  const families =
    font && key !== 'KaiTi' ? [key, ...(font.name ? [font.name] : []), ...FALLBACKS] : KAITI_FALLBACKS;
  return [...families.map((family) => `"${family}"`), 'serif'].join(', ');
}

const LONGEST_WAIT_MS = 3000;
const WAIT_UNSEEN_MS = 800;

/** Fonts whose loading has ended, well or not. */
const settled = new Set<string>();

export const isFontSettled = (key: string): boolean => settled.has(key) || !(key in CALLIGRAPHY_FONTS);

/** Calls back once the font can be drawn with, or is given up after 3 s; at once when that is known already. */
export function loadFont(key: string, onReady: () => void): void {
  if (isFontSettled(key)) {
    onReady();
    return;
  }
  let isOver = false;
  const finish = () => {
    if (isOver) return;
    isOver = true;
    settled.add(key);
    onReady();
  };
  setTimeout(finish, LONGEST_WAIT_MS);
  registerFace(key);
  if (!document.fonts) setTimeout(finish, WAIT_UNSEEN_MS);
  else
    loadFace(key)
      .catch(() => fallBack(key))
      .then(finish, finish);
}

/** What a missing file falls back to has a file of its own. People are told, or they would look for their mistake. */
function fallBack(key: string): Promise<void> {
  const { short } = CALLIGRAPHY_FONTS[key];
  if (key !== 'KaiTi' && short) myToast(`暂无「${short}」字体，以楷体显示`);
  return loadFace('KaiTi');
}

async function loadFace(key: string): Promise<void> {
  registerFace(key);
  await document.fonts.load(`12px "${key}"`);
  await document.fonts.ready;
}

/** By a style rule: fonts that are made by script don't reach the canvas in every phone's web view. */
function registerFace(key: string): void {
  const id = `cf_${key}`;
  if (document.getElementById(id)) return;
  const { file } = CALLIGRAPHY_FONTS[key];
  const format = file.toLowerCase().endsWith('.otf') ? 'opentype' : 'truetype';
  const style = document.createElement('style');
  style.id = id;
  style.textContent = `@font-face { font-family: "${key}"; src: url("fonts/${file}") format("${format}"); }`;
  document.head.append(style);
}
