import type { OcrRead } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { AuditField } from './types.ts';

/** A text that needs no reading, because both readings of the field it belongs to agreed on it. */
export interface KnownText extends OcrRead {
  field: AuditField;
}

const covers = (a0: number, a1: number, b0: number, b1: number): boolean => {
  const [small, large] = [Math.min(a1 - a0, b1 - b0), Math.max(a1 - a0, b1 - b0)];
  const overlap = Math.min(a1, b1) - Math.max(a0, b0);
  const isCentred = Math.abs(a0 + a1 - b0 - b1) <= small;
  return small > 0 && large <= 2.5 * small && overlap >= 0.75 * small && isCentred;
};

const isSame = (a: PixelBox, b: PixelBox): boolean =>
  covers(a.x0, a.x1, b.x0, b.x1) && covers(a.y0, a.y1, b.y0, b.y1);

/**
 * Finds the boxes in which texts stand that were read before, by index. A box that holds both a code and its quantity,
 * or that two fields could mean, is read again.
 */
export function matchLegendAuditFields(
  boxes: readonly PixelBox[],
  fields: readonly AuditField[],
): Map<number, KnownText> {
  const slotOf = (seen: readonly [PixelBox, PixelBox]): number | null => {
    const [first, second] = seen.map((box) => [...boxes.keys()].filter((i) => isSame(box, boxes[i])));
    return first.length === 1 && second.length === 1 && first[0] === second[0] ? first[0] : null;
  };
  const claims = fields.map((field) => ({
    field,
    code: slotOf(field.codeBoxes),
    qty: slotOf(field.qtyBoxes),
  }));
  const claimed = claims.flatMap(({ code, qty }) => [code, qty]);
  const isAlone = (slot: number | null): slot is number =>
    slot !== null && claimed.filter((other) => other === slot).length === 1;
  const known = new Map<number, KnownText>();
  for (const { field, code, qty } of claims) {
    if (!isAlone(code) || !isAlone(qty)) continue;
    known.set(code, { text: field.code, conf: field.conf, field });
    known.set(qty, { text: `x${field.qty}`, conf: field.conf, field });
  }
  return known;
}
