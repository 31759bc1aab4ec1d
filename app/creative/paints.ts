import { colourDistance, hexToRgb, type Rgb } from '../../lane/colour/lab.ts';
import { isBright, luma } from '../pattern/colour.ts';

export interface Paint {
  name: string;
  hex: string;
}

const paints = (table: string): Paint[] =>
  table
    .trim()
    .split(/\s+/)
    .map((entry) => ({ name: entry.slice(0, -7), hex: entry.slice(-7) }));

/** What four-colour pictures are painted with. */
export const CRAYONS = paints(`
  白色#FFFFFF 米黄#E8C078 鹅黄#F2D680 杏橙#E89860 浅杏#F0D0A8 焦糖#9B6B45
  朱红#C84545 玫瑰#D87090 浅粉#F0B8C8 砖红#B05040 暗红#8A3540 紫罗兰#9B6B9B
  钴蓝#5566A8 湖蓝#5A8BA8 靖蓝#3A4A6B 松石#4F8B8B 深紫#5A3D6B 薰衣草#A89BC8
  暖灰#B0A89B 冷灰#8A8E96 深咖#5C4A3A 暖黑#2B2B2B 草绿#8A9B4F 墨绿#3D5A3D
`);

/** The colours that paints are sold in; of equally near ones the first is taken. */
export const STANDARD_PAINTS = paints(`
  铛白#FFFFFF 象牙黑#252525 培恩灰#36454F 暖灰#9C948A 冷灰#AAB0B4 柠檬黄#FFF44F 淡黄#F5DE9E 中黄#FFD21E
  铬黄#FFA81E 土黄#C9A227 拿坡里黄#FAD6A5 米白#F5F0E0 橘黄#FF8C1A 橘红#FF5E13 朱红#F03800 大红#FF2400
  深红#B11A1A 茜素红#9E1B32 玫瑰红#E8395B 紫红#C11B7A 紫罗兰#7E4DB0 青莲#5B2A86 肉色#F5C5A8 赭石#B5651D
  生赭#8A5A2B 熟褐#5C3A21 生褐#6B4A2B 凡戴克棕#4B3621 粉绿#BFE3B0 浅绿#8FDB6E 中绿#009B77 草绿#4E7A27
  深绿#2A6B3A 墨绿#1A4D3A 湖蓝#2C8CAB 钴蓝#0047AB 群青#120A8F
`);

export const paintName = (table: readonly Paint[], hex: string): string | undefined =>
  table.find((paint) => paint.hex === hex.toUpperCase())?.name;

/** Whether a name on this colour must be dark. */
export const isLight = (hex: string): boolean => isBright(hex, 140);

interface Asked {
  rgb: Rgb;
  luma: number;
  chroma: number;
}

interface Rule {
  fits(asked: Asked): boolean;
  /** The paints it gives; without them all. */
  names?: string[];
  /** Who may choose first: the one with the least. Without it, whoever lies nearest to a paint. */
  order?(asked: Asked): number;
}

/** People would name these by their kind, however near another paint lies. */
const RULES: Rule[] = [
  { fits: ({ luma, chroma }) => luma < 50 && chroma < 80, names: ['象牙黑'], order: ({ luma }) => luma },
  { fits: ({ luma, chroma }) => luma > 245 && chroma < 40, names: ['铛白'], order: ({ luma }) => -luma },
  {
    fits: ({ luma, chroma }) => luma >= 210 && luma <= 245 && chroma < 35,
    names: ['米白', '铛白', '拿坡里黄'],
  },
  {
    fits: ({ rgb: [red, green, blue], chroma }) =>
      red > 180 && green > 120 && blue > 80 && red > green && green > blue && red - blue > 50 && chroma < 140,
    names: ['肉色', '拿坡里黄', '米白'],
  },
  {
    fits: ({ luma, chroma }) => luma >= 90 && luma <= 170 && chroma < 45,
    names: ['冷灰', '暖灰', '培恩灰'],
  },
  { fits: () => true },
];

/** A paint for each colour, every paint once. */
export function assignPaints(colours: readonly Rgb[]): Paint[] {
  const free = new Set(STANDARD_PAINTS);
  const given: (Paint | undefined)[] = colours.map(() => undefined);
  for (const { fits, names, order } of RULES) {
    const offered = STANDARD_PAINTS.filter(({ name }) => names?.includes(name) ?? true);
    const toNearest = (rgb: Rgb) => Math.min(...offered.map(({ hex }) => colourDistance(rgb, hexToRgb(hex))));
    const asking = colours
      .map((rgb, slot) => ({
        slot,
        rgb,
        luma: luma(...rgb),
        chroma: Math.max(...rgb) - Math.min(...rgb),
      }))
      .filter((asked) => !given[asked.slot] && fits(asked))
      .map((asked) => ({ ...asked, rank: order ? order(asked) : toNearest(asked.rgb) }))
      .sort((one, other) => one.rank - other.rank);
    for (const { slot, rgb } of asking) {
      const paint = nearestPaint(
        rgb,
        offered.filter((one) => free.has(one)),
      );
      if (!paint) continue;
      given[slot] = paint;
      free.delete(paint);
    }
  }
  // There are more paints than a picture may have colours.
  return given as Paint[];
}

function nearestPaint(rgb: Rgb, among: readonly Paint[]): Paint | undefined {
  const distanceTo = ({ hex }: Paint) => colourDistance(rgb, hexToRgb(hex));
  return among.reduce<Paint | undefined>(
    (best, paint) => (best && distanceTo(best) <= distanceTo(paint) ? best : paint),
    undefined,
  );
}
