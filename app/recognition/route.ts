import type { RecognitionResult } from './answer.ts';

/** Where a result goes on. */
export type Route = 'read-fail' | 'partial-review' | 'failed' | 'colour-list' | 'check-grid' | 'apply';

const MOST_UNREAD = 0.02;

export function routeOf(result: RecognitionResult | null): Route {
  // Before `ok` is looked at: a chart that was found but not read comes with `ok` false.
  if (result && isUnreadable(result))
    return result.canReviewPartial === true ? 'partial-review' : 'read-fail';
  if (!result?.ok) return 'failed';
  const { route, grid, originX, originY, pitchX, pitchY } = result;
  if (route === 'strip') return 'colour-list';
  const hasLattice = originX !== undefined && originY !== undefined && pitchX && pitchY;
  return grid && hasLattice ? 'check-grid' : 'apply';
}

function isUnreadable({
  readFailed,
  cols = 0,
  rows = 0,
  unreadN = 0,
  unread = [],
}: RecognitionResult): boolean {
  if (readFailed === true) return true;
  const total = cols * rows;
  // A list that was cut short hides where the other unread cells are.
  return total > 0 && (unreadN > total * MOST_UNREAD || unreadN > unread.length);
}

const REASONS: Record<string, string> = {
  grid_too_large: '图纸格子数超过上限（160×160），超大图纸暂不支持自动识别',
  locate_failed: '未能定位到网格',
};

export function failureText(result: RecognitionResult | null): string {
  const reason = result?.reason ? (REASONS[result.reason] ?? result.reason) : '识别失败';
  return `自动识别失败：${reason}${result?.message ? ` | ${result.message}` : ''}\n可改用「上传图纸」手动流程`;
}

/** Of which colours of a list the user has to look up the quantity; null when all were read. */
export function listNotice({ legendUnverified = [] }: RecognitionResult): string | null {
  if (!legendUnverified.length) return null;
  return `有 ${legendUnverified.length} 色的数量没读出来，先按 1 颗计\n请对着原图核对：${legendUnverified.join('、')}`;
}

/** What the user should know before going on; null when the reading is sound. */
export function noticeText({ consensus, lowConfidence, unreadN = 0 }: RecognitionResult): string | null {
  if (consensus) {
    return '图片分辨率较低\n这张图没有可识别的图例，识别结果按颜色聚类推断，数量和分格可靠，但色号标签可能有误，使用前请核对。';
  }
  if (lowConfidence !== true) return null;
  return unreadN > 0
    ? `有 ${unreadN} 格读不出色号\n这些格已归到颜色校对页的「?」桶（琥珀色、置顶）。\n请对着原图逐格判定后再使用，否则成品会缺这些格。`
    : '识别置信度较低\n该图纸版式较复杂，自动识别结果建议人工核对后再使用。';
}
