import * as v from 'valibot';
import { GATEWAY } from '../shell/cloud.ts';
import { fetchWithTimeout } from '../shell/http.ts';

const text = v.fallback(v.optional(v.string()), undefined);
const count = v.fallback(v.optional(v.number()), undefined);

const CommunityItem = v.object({
  id: v.pipe(v.union([v.string(), v.number()]), v.transform(String)),
  title: text,
  /** Address of the preview picture. */
  imgUrl: text,
  /** Columns and rows. */
  w: count,
  h: count,
  /** The side of a square pattern. */
  size: count,
});

/** One pattern of the community library. */
export type CommunityItem = v.InferOutput<typeof CommunityItem>;

const DetailReply = v.object({ code: v.literal(0), data: CommunityItem });

/** What the library knows of a pattern; null when it has none under this id or can't be reached. */
export async function fetchPatternDetail(id: string): Promise<CommunityItem | null> {
  try {
    const body = JSON.stringify({ action: 'community', op: 'detail', id });
    const reply = await fetchWithTimeout(GATEWAY, 12_000, { method: 'POST', body });
    return v.parse(DetailReply, await reply.json()).data;
  } catch {
    return null;
  }
}
