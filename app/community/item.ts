import * as v from 'valibot';
import { communityCall } from '../shell/gateway.ts';

const text = v.fallback(v.optional(v.string()), undefined);
const count = v.fallback(v.optional(v.number()), undefined);

export const CommunityItem = v.object({
  id: v.pipe(v.union([v.string(), v.number()]), v.transform(String)),
  title: text,
  theme: text,
  /** Address of the preview picture. */
  imgUrl: text,
  /** Columns and rows. */
  w: count,
  h: count,
  /** The side of a square pattern. */
  size: count,
  authorName: text,
  authorKey: text,
  hot: count,
  /** When it was published, and when it was approved. */
  ts: count,
  approvedAt: count,
  colorCount: count,
  beadCount: count,
  /** Address of the pattern itself; only where one pattern was asked for. */
  dataUrl: text,
});

/** One pattern of the community library. */
export type CommunityItem = v.InferOutput<typeof CommunityItem>;

/** Themes in the order in which they are offered. */
export const THEMES = {
  animal: '动物',
  person: '人物',
  accessory: '配饰',
  text: '文字',
  dora: '动漫角色',
  zoraa: '原创角色',
};
export type Theme = keyof typeof THEMES;

export const themeLabel = (theme: string | undefined): string =>
  theme && Object.hasOwn(THEMES, theme) ? THEMES[theme as Theme] : '其它';

/** What the library knows of a pattern; null when it has none under this id or can't be reached. */
export async function fetchDetail(id: string): Promise<CommunityItem | null> {
  const { code, data } = await communityCall('detail', { id });
  const item = v.safeParse(CommunityItem, data);
  return code === 0 && item.success ? item.output : null;
}
