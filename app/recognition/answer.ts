import * as v from 'valibot';
import { maybe } from '../shell/lenient.ts';

const text = maybe(v.string());
const flag = maybe(v.boolean());
const number = maybe(v.number());
const count = maybe(v.pipe(v.number(), v.integer(), v.minValue(0)));
/** No picture that a phone takes shows more readable cells in a row. */
const side = maybe(v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(1000)));

/** What the app uses of a recogniser's answer. Recognisers are the phone's own and the cloud's, of many versions. */
export const RecognitionResult = v.object({
  ok: flag,
  reason: text,
  message: text,
  cols: side,
  rows: side,
  /** Bead codes row by row; null where no bead lies or its code could not be read. */
  grid: maybe(v.array(v.nullable(v.string()))),
  filled: count,
  /** How the chart was read; "strip" for a list of colours without a grid. */
  route: text,
  /** The lattice in pixels of the picture that was read, which is `scale` times as large as the uploaded one. */
  originX: number,
  originY: number,
  pitchX: number,
  pitchY: number,
  /** Photographs only: where the leaning lattice has its corners, [x, y], clockwise from the top left. */
  corners: maybe(v.pipe(v.array(v.tuple([v.number(), v.number()])), v.length(4))),
  scale: number,

  /** Cells with ink whose code could not be read; the list may be cut short, the number is not. */
  unread: maybe(v.array(v.number())),
  unreadN: count,
  unreadRatio: number,
  readFailed: flag,
  /** Reading failed, yet the user may judge the unread cells one by one. */
  canReviewPartial: flag,
  lowConfidence: flag,
  /** The chart may have other columns or rows than were found. */
  sizeDoubted: flag,
  /** The codes were inferred from colours, because the chart has no readable legend. Some recognisers tell how. */
  consensus: maybe(
    v.pipe(
      v.union([v.boolean(), v.looseObject({})]),
      v.transform((told) => Boolean(told)),
    ),
  ),

  /** Quantities by code; null where the legend names a code without a readable one. */
  legend: maybe(v.record(v.string(), v.fallback(v.nullable(v.number()), null))),
  /** Codes whose quantity in `legend` was counted on the grid, not read from the chart. */
  legendUnverified: maybe(v.array(v.string())),
  legendQtyOcr: v.optional(v.unknown()),

  /** Fingerprints of the uploaded picture, taken on the phone and in the cloud. */
  localFp: text,
  imgFp: text,
  cellReader: text,
  readBackend: text,
  prepareMode: text,
  imageW: number,
  imageH: number,
  ms: number,
  ver: text,
});
export type RecognitionResult = v.InferOutput<typeof RecognitionResult>;

export const RecognitionProgress = v.object({ stage: text, done: number, total: number });
export type RecognitionProgress = v.InferOutput<typeof RecognitionProgress>;

/** A legend that the user has framed, read by itself. */
export const FramedLegend = v.object({
  ok: flag,
  reason: text,
  /** Quantities by code; null where none could be read. */
  legend: maybe(v.record(v.string(), v.fallback(v.nullable(v.number()), null))),
  /** Codes whose quantity was only counted on the grid. */
  legendUnverified: maybe(v.array(v.string())),
  /** The colours measured in the legend's blocks, by code. */
  blockOf: maybe(v.record(v.string(), v.tuple([v.number(), v.number(), v.number()]))),
});
export type FramedLegend = v.InferOutput<typeof FramedLegend>;

/** What the recogniser's makers answer to a record that was sent to them. */
export const FeedbackReply = v.object({ ok: flag, fileID: text, reason: text, message: text });
export type FeedbackReply = v.InferOutput<typeof FeedbackReply>;
