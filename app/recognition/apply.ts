import { showPattern } from '../canvas/show.ts';
import { patternOfGrid } from '../pattern/shared-grid.ts';
import type { PixelData } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import type { RecognitionResult } from './answer.ts';
import { markRecognitionTiming } from './bridge.ts';
import { expectationsOf, patternOf, UNLISTED } from './build-pattern.ts';
import { beginFeedbackOnChart } from './feedback/feedback.ts';
import { latticeOf } from './lattice.ts';
import type { OwnReading } from './manual/flow.ts';
import { recognition } from './session.ts';

/** Makes a read chart the current pattern; false when parts of it are missing. */
export function applyReading(result: RecognitionResult): boolean {
  const pattern = patternOf(result, recognition.chartUri);
  if (!pattern) {
    alert('识别结果缺少网格数据');
    return false;
  }
  beginFeedbackOnChart(result);
  showPattern(pattern);
  assign(recognition, {
    ...expectationsOf(result),
    applied: latticeOf(result) ? result : null,
    appliedPattern: pattern,
  });
  logReading(pattern, result);
  markRecognitionTiming('gridApplied');
  return true;
}

/** Makes a chart that the page has read itself the current pattern. It has no lattice of its own to go back to. */
export function applyOwnReading({ grid, declared, lattice, img }: OwnReading): void {
  const pattern = patternOf({ grid, ...lattice }, img);
  if (!pattern) return;
  showPattern(pattern);
  assign(recognition, {
    expected: declared,
    unverified: new Set(),
    applied: null,
    appliedPattern: pattern,
  });
}

function logReading(
  { cols, rows, colorMap, unread, unreadN = 0 }: PixelData,
  { ms, ver }: RecognitionResult,
): void {
  const unlisted = colorMap.get(UNLISTED)?.count;
  const rest = unlisted ? `，${unlisted} 格色号不在色卡` : '';
  console.info(`[recognize] 识别成功 ${cols}×${rows} ${colorMap.size} 色${rest} ${ms ?? ''}ms ${ver ?? ''}`);
  const listed = unread?.size ?? 0;
  if (unreadN > listed) console.warn(`[recognize] unread 清单被截断 ${listed}/${unreadN}`);
}

/** Makes a pattern of the community library the current one; false when parts of it are missing. */
export function loadCommunityGrid(grid: unknown): boolean {
  const pattern = patternOfGrid(grid);
  if (!pattern) return false;
  beginFeedbackOnChart(null);
  recognition.applied = null;
  showPattern(pattern);
  return true;
}
