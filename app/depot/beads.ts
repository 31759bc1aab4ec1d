import { groupBy } from '../../lane/math/group.ts';
import { BRAND_PALETTES, type Brand } from '../pattern/palettes.ts';

/** A bead that can be bought, whoever makes it. */
export interface DepotBead {
  /** Brand and code, such as "mard-A1": the bead's key in stored stocks. */
  id: string;
  code: string;
  brand: Brand;
  /** "#RRGGBB" as its palette writes it. */
  hex: string;
}

/** The brand of the depot's own pages: new warehouses, the colour picker and the plan speak of its beads. */
export const DEFAULT_BRAND = 'mard' satisfies Brand;

const BEADS_PER_GRAM: Record<Brand, number> = { mard: 2.8, perler: 2.7, hama: 2.85, artkal: 3 };

const BRANDS = Object.keys(BRAND_PALETTES) as Brand[];

/** Every bead of every brand, in palette order. */
const ALL_BEADS: DepotBead[] = BRANDS.flatMap((brand) =>
  BRAND_PALETTES[brand].map(({ name, hex }) => ({ id: `${brand}-${name}`, code: name, brand, hex })),
);

const byId = new Map(ALL_BEADS.map((bead) => [bead.id, bead]));

/** Where two beads of a brand share a colour, the later one answers for it. */
const byColour = new Map(ALL_BEADS.map((bead) => [`${bead.brand} ${bead.hex.toLowerCase()}`, bead]));

export const getBead = (id: string): DepotBead | undefined => byId.get(id);

export const getBeadByHex = (hex: string, brand: Brand = DEFAULT_BRAND): DepotBead | undefined =>
  byColour.get(`${brand} ${hex.toLowerCase()}`);

/** The bead that a code without a brand most likely means. Codes are told apart by case. */
export const getBeadByCode = (code: string): DepotBead | undefined =>
  [DEFAULT_BRAND, ...BRANDS].map((brand) => byId.get(`${brand}-${code}`)).find(Boolean);

export const beadsOfBrand = (brand: Brand): DepotBead[] => ALL_BEADS.filter((bead) => bead.brand === brand);

export const beadsInGrams = (grams: number, { brand }: DepotBead): number => grams * BEADS_PER_GRAM[brand];

/** Beads in the order of their codes, by the letters that these begin with. */
export function bySeries<Bead extends DepotBead>(beads: Bead[]): Map<string, Bead[]> {
  const inOrder = [...beads].sort((one, other) => naturalCodeCompare(one.code, other.code));
  return groupBy(inOrder, ({ code }) => /^[A-Za-z]+/.exec(code)?.[0].toUpperCase() ?? '?');
}

/** Orders codes as people count them: A2 before A10. */
export function naturalCodeCompare(one: string, other: string): number {
  const pieces = splitCode(one);
  const otherPieces = splitCode(other);
  const shared = Math.min(pieces.length, otherPieces.length);
  for (let at = 0; at < shared; at++) {
    const order = comparePieces(pieces[at], otherPieces[at]);
    if (order) return order;
  }
  return pieces.length - otherPieces.length;
}

const splitCode = (code: string): string[] => code.match(/[A-Za-z]+|\d+/g) ?? [code];

const isNumber = (piece: string): boolean => /^\d/.test(piece);

function comparePieces(one: string, other: string): number {
  if (isNumber(one) && isNumber(other)) return Number(one) - Number(other);
  if (isNumber(one) !== isNumber(other)) return isNumber(one) ? 1 : -1;
  return one.localeCompare(other);
}
