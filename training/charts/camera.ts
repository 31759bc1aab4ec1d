import type { PixelImage } from '../../lane/image/types.ts';
import type { Random } from './random.ts';

export type Point = readonly [x: number, y: number];
type Vector = readonly [x: number, y: number, z: number];

/** How a sheet's height above its table changes over it. */
export interface Bend {
  kind: 'flat' | 'lift' | 'fold' | 'wave';
  /** As a share of the sheet's longer side. */
  amount: number;
  /** Along the sheet's width, or its height; from its far end. */
  along: 'width' | 'height';
  reversed: boolean;
}

export interface Pose {
  /** In the picture's plane, in radians. */
  turn: number;
  /** Away from the camera, and in which direction. */
  tilt: number;
  towards: number;
  /** The sheet's share of the photo's width. */
  share: number;
  bend: Bend;
}

export const FLAT: Bend = { kind: 'flat', amount: 0, along: 'width', reversed: false };

export function chooseBend(random: Random): Bend {
  return {
    kind: random.pick(['lift', 'fold', 'wave']),
    amount: random.between(0.02, 0.07),
    along: random.pick(['width', 'height']),
    reversed: random.chance(0.5),
  };
}

export interface Camera {
  /** Where a point of the sheet stands on the photo. */
  photoPoint(point: Point): Point;
  /** The sheet's point seen in a pixel of the photo, and how brightly it is lit there. */
  sheetPoint(u: number, v: number): { x: number; y: number; light: number };
  /** Pixels of the sheet in one of the photo. */
  reduction: number;
}

/** A true camera over a sheet, which may be bent. */
export function placeCamera(random: Random, sheet: PixelImage, photo: PixelImage, pose: Pose): Camera {
  const axes = rotation(pose);
  const quarter = Math.round(pose.turn / (Math.PI / 2)) % 2 !== 0;
  const [wide, high] = quarter ? [sheet.h, sheet.w] : [sheet.w, sheet.h];
  const focus = Math.max(photo.w, photo.h) * random.between(0.9, 1.4);
  const reduction = Math.max(
    wide / (pose.share * photo.w),
    high / (Math.min(0.94, pose.share + 0.25) * photo.h),
  );
  const shift = (length: number) => random.normal(0.02) * length * reduction;
  const place: Vector = [shift(photo.w), shift(photo.h), focus * reduction];
  const eye = [0, 1, 2].map((i) => -axes.reduce((sum, axis, k) => sum + axis[i] * place[k], 0));
  const height = heightOf(sheet, pose.bend, random.between(0, 6));

  return {
    reduction,
    photoPoint([x, y]) {
      const [X, Y] = [x - sheet.w / 2, y - sheet.h / 2];
      const Z = height(X, Y);
      const [a, b, c] = axes.map((axis, i) => axis[0] * X + axis[1] * Y + axis[2] * Z + place[i]);
      return [photo.w / 2 + (focus * a) / c, photo.h / 2 + (focus * b) / c];
    },
    sheetPoint(u, v) {
      const ray = [u + 0.5 - photo.w / 2, v + 0.5 - photo.h / 2, focus];
      const [dx, dy, dz] = [0, 1, 2].map((i) => axes.reduce((sum, axis, k) => sum + axis[i] * ray[k], 0));
      let [X, Y, Z] = [0, 0, 0];
      // On a bent sheet the ray's end depends on the height there: a few steps settle it.
      for (let step = pose.bend.kind === 'flat' ? 1 : 5; step > 0; step--) {
        const reach = (Z - eye[2]) / dz;
        X = eye[0] + reach * dx;
        Y = eye[1] + reach * dy;
        Z = height(X, Y);
      }
      const slope = (height(X + 4, Y + 4) - height(X - 4, Y - 4)) / 8;
      return { x: X + sheet.w / 2, y: Y + sheet.h / 2, light: 1 + 1.2 * slope };
    },
  };
}

/** The sheet's turn and tilt as three rows: what of its x, y and z goes into the camera's. */
function rotation({ turn, tilt, towards }: Pose): Vector[] {
  const [ct, st] = [Math.cos(turn), Math.sin(turn)];
  const [cl, sl] = [Math.cos(tilt), Math.sin(tilt)];
  const [ca, sa] = [Math.cos(towards), Math.sin(towards)];
  const turned = (a: number, b: number, c: number): Vector => [a * ct + b * st, b * ct - a * st, c];
  return [
    turned(ca * ca + cl * sa * sa, ca * sa * (1 - cl), sa * sl),
    turned(ca * sa * (1 - cl), sa * sa + cl * ca * ca, -ca * sl),
    turned(-sl * sa, sl * ca, cl),
  ];
}

/** Above the table towards the camera, so negative; a sheet goes on flat beyond its edges. */
function heightOf({ w, h }: PixelImage, { kind, amount, along, reversed }: Bend, phase: number) {
  const lift = amount * Math.max(w, h);
  return (x: number, y: number): number => {
    if (kind === 'flat') return 0;
    const way = Math.max(0, Math.min(1, along === 'width' ? x / w + 0.5 : y / h + 0.5));
    const at = reversed ? 1 - way : way;
    if (kind === 'lift') return at > 0.4 ? -lift * ((at - 0.4) / 0.6) ** 2 : 0;
    if (kind === 'fold') return -0.7 * lift * (1 - Math.abs(at - 0.5) * 2);
    return -0.4 * lift * Math.sin(at * 6 + phase);
  };
}
