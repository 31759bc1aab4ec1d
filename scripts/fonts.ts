import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { convert } from 'fontverter';

/**
 * The calligraphy fonts as whole files, under the names by which the app asks for them. Faces that may not be passed on
 * are absent: their sheets are drawn in 楷体.
 */
const FONTS = {
  'KaiTi.ttf': 'lxgw-wenkai/files/lxgw-wenkai-latin-500-normal.woff2', // all scripts, whatever its name says
  'MaShanZheng.ttf': 'ma-shan-zheng/files/ma-shan-zheng-chinese-simplified-400-normal.woff2',
  'LongCang.ttf': 'long-cang/files/long-cang-chinese-simplified-400-normal.woff2',
  'ZhiMangXing.ttf': 'zhi-mang-xing/files/zhi-mang-xing-chinese-simplified-400-normal.woff2',
  'LiuJianMaoCao.ttf': 'liu-jian-mao-cao/files/liu-jian-mao-cao-chinese-simplified-400-normal.woff2',
};

const folder = new URL('../public/fonts/', import.meta.url);
mkdirSync(folder, { recursive: true });
for (const [name, published] of Object.entries(FONTS)) {
  const file = new URL(name, folder);
  if (existsSync(file)) continue;
  const font = readFileSync(fileURLToPath(import.meta.resolve(`@fontsource/${published}`)));
  writeFileSync(file, await convert(font, 'truetype'));
}
