import { communityCall } from '../shell/gateway.ts';

const text = (value: unknown) => (typeof value === 'string' ? value : undefined);
const count = (value: unknown) => (typeof value === 'number' ? value : undefined);

/** A pattern as the library answers it; null without an id. No schema: a list has thousands, and phones would feel it. */
export function readItem(answered: unknown) {
  const item: Record<string, unknown> = Object(answered);
  if (typeof item.id !== 'string' && typeof item.id !== 'number') return null;
  return {
    id: String(item.id),
    title: text(item.title),
    theme: text(item.theme),
    /** Address of the preview picture. */
    imgUrl: text(item.imgUrl),
    /** Columns and rows. */
    w: count(item.w),
    h: count(item.h),
    /** The side of a square pattern. */
    size: count(item.size),
    authorName: text(item.authorName),
    authorKey: text(item.authorKey),
    hot: count(item.hot),
    /** When it was published, and when it was approved. */
    ts: count(item.ts),
    approvedAt: count(item.approvedAt),
    colorCount: count(item.colorCount),
    beadCount: count(item.beadCount),
    /** Address of the pattern itself; only where one pattern was asked for. */
    dataUrl: text(item.dataUrl),
  };
}

/** One pattern of the community library. */
export type CommunityItem = NonNullable<ReturnType<typeof readItem>>;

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
  return code === 0 ? readItem(data) : null;
}
