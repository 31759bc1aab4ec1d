import { scaled } from '../../../lane/geometry/lattice.ts';
import type { LaneFullResult } from '../../../lane/phone/result.ts';
import { isDoubted, type Review, reviewOf } from '../../recognition/review.ts';
import { runHiddenPage } from './hidden-page.ts';

interface LaneResult {
  ok: boolean;
  message?: string;
  prepare?: LaneFullResult;
  rgba?: { w: number; sourceWidth: number; sourceHeight: number };
}

export type OwnReading = LaneFullResult & Review & { ver: string };

/** Reads a chart on the phone itself. Rejects when the phone had better ask the cloud. */
export async function readOnPhone(
  phone: string,
  uri: string,
  onProgress: (event: object) => void,
  gone: AbortSignal,
): Promise<OwnReading> {
  const tell = (stage: string) => onProgress({ stage: `lane:${stage}` });
  // Nobody here looks at sums over what the models answer.
  const request = { uri, digest: false };
  const { ok, message, prepare, rgba } = await runHiddenPage<LaneResult>(phone, request, tell, gone);
  if (!ok || !prepare || !rgba) throw new Error(message);
  return {
    ...prepare,
    ...inPicture(prepare, rgba),
    ...reviewOf(prepare),
    lowConfidence: isDoubted(prepare),
    ver: `lane-${prepare.laneVer}`,
  };
}

/** The lattice in pixels of the picture that a person chose; the phone may have worked on a smaller one. */
function inPicture(
  lattice: LaneFullResult,
  { w, sourceWidth, sourceHeight }: NonNullable<LaneResult['rgba']>,
) {
  return {
    ...scaled(lattice, sourceWidth / w),
    imageW: sourceWidth,
    imageH: sourceHeight,
    scale: 1,
  };
}
