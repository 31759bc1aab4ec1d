import type { TextBox } from './detect.ts';

/** A text found in a legend, its box in the legend's pixels. */
export interface Token {
  box: TextBox;
  text: string;
  conf: number;
}

/** The quantity printed with a code, and where both stand when they stand apart. */
interface PrintedPair {
  qty: number;
  conf: number;
  box: TextBox;
  cbox?: TextBox;
}

export type Pairs = Record<string, PrintedPair>;

export interface PairingOptions {
  /** Take what can be paired, and guess at the rest. */
  allowPartial?: boolean;
  /** Answer only what can't be read in two ways. */
  prepareOnly?: boolean;
  /** The beads and colours that the chart's title declares. */
  total?: number | null;
  colors?: number | null;
}

const CODE = /^[A-Z]\d{1,2}$/;
const QUANTITY = /^[xX(（\s.,;-]*(\d{1,4})\)?$/;
const BOTH = /^([A-Z]\d{1,2})[xX(（\s]+(\d{1,4})\)?$/;
/** A code glued to its quantity: "E18267" is E18 with 267, or E1 with 8267. */
const GLUED = /^([A-Z]\d{2})(\d{2,4})$/;
const GLUED_SHORT = /^([A-Z]\d)(\d{2,4})$/;
const MOST_STATES = 100_000;

/** The number in a text that holds a quantity alone, such as "x53" or "(53)". */
export function printedQuantity(text: string): number | null {
  const match = QUANTITY.exec(text);
  return match && Number(match[1]);
}

/** Pairs a legend's codes with their quantities; null where only a guess would do and none is wanted. */
export function ppPairTokens(tokens: readonly Token[], options: PairingOptions = {}): Pairs | null {
  const { allowPartial, prepareOnly, total, colors } = options;
  const isStrict = allowPartial || prepareOnly || (total != null && colors != null);
  return isStrict ? ppPairTokensPrepare(tokens, options) : ppPairTokensLegacy(tokens);
}

/** Pairs by layout alone. Separators of thousands vanish from the tokens' texts, which callers go on to use. */
function ppPairTokensLegacy(tokens: readonly Token[]): Pairs {
  const pairs: Pairs = {};
  const apart: Token[] = [];
  for (const token of tokens) {
    token.text = token.text.replace(/(\d)[.,:;](\d)/g, '$1$2');
    const match = BOTH.exec(token.text) ?? GLUED.exec(token.text);
    if (match) pairs[match[1]] = { qty: Number(match[2]), conf: token.conf, box: token.box };
    else apart.push(token);
  }
  const codes = new Set(apart.filter(({ text }) => CODE.test(text) && text[0] !== 'X'));
  for (const quantity of apart) {
    const qty = printedQuantity(quantity.text);
    const code = qty === null ? null : nearestCode(codes, quantity);
    if (!code || qty === null) continue;
    codes.delete(code);
    const conf = Math.min(code.conf, quantity.conf);
    pairs[code.text] = { qty, conf, box: quantity.box, cbox: code.box };
  }
  return pairs;
}

/** The closest code above a quantity or left of it. */
function nearestCode(codes: Iterable<Token>, { box }: Token): Token | null {
  let best: Token | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const code of codes) {
    const dx = Math.abs(code.box.x0 + code.box.x1 - box.x0 - box.x1) / 2;
    const dy = (box.y0 + box.y1 - code.box.y0 - code.box.y1) / 2;
    const isAbove = dy > 0 && dx < 0.9 * Math.max(code.box.x1 - code.box.x0, box.x1 - box.x0);
    const isBefore = Math.abs(dy) < 0.6 * (box.y1 - box.y0) && code.box.x1 <= box.x0 + 4;
    const distance = 2 * Math.abs(dy) + dx;
    if ((isAbove || isBefore) && distance < least) [best, least] = [code, distance];
  }
  return best;
}

interface Reading {
  code: string;
  pair: PrintedPair;
  isShort: boolean;
}

/** A set of readings that may turn out to be the whole legend. */
interface State {
  pairs: Pairs;
  sum: number;
  /** How often a code of one digit was assumed. */
  short: number;
  isAmbiguous: boolean;
}

/** Pairs by layout, and parts glued tokens only in the one way that fits the declared numbers of beads and colours. */
function ppPairTokensPrepare(tokens: readonly Token[], options: PairingOptions): Pairs | null {
  const pairs = ppPairTokensLegacy(tokens);
  const glued = tokens.filter(({ text }) => GLUED.test(text));
  if (options.allowPartial) {
    for (const { code, pair } of glued.flatMap(readingsOf)) pairs[code] ??= pair;
    return pairs;
  }
  const { total, colors, prepareOnly } = options;
  if (prepareOnly && (total == null || colors == null)) return glued.length ? null : pairs;
  const isCount = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;
  if (!isCount(total) || !isCount(colors)) return null;

  const base = ppPairTokensLegacy(tokens.filter((token) => !glued.includes(token)));
  const sum = Object.values(base).reduce((all, { qty }) => all + qty, 0);
  let states: State[] = [{ pairs: base, sum, short: 0, isAmbiguous: false }];
  for (const token of glued) {
    states = extend(states, readingsOf(token), total, colors);
    if (!states.length || states.length > MOST_STATES) return null;
  }
  const whole = states.filter((state) => state.sum === total && Object.keys(state.pairs).length === colors);
  return whole.length === 1 && !whole[0].isAmbiguous ? whole[0].pairs : null;
}

function readingsOf({ text, conf, box }: Token): Reading[] {
  return [GLUED, GLUED_SHORT].flatMap((form) => {
    const match = form.exec(text);
    if (!match) return [];
    return { code: match[1], pair: { qty: Number(match[2]), conf, box }, isShort: form === GLUED_SHORT };
  });
}

function extend(states: State[], readings: Reading[], total: number, colors: number): State[] {
  const next = new Map<string, State>();
  for (const state of states) {
    for (const { code, pair, isShort } of readings) {
      const sum = state.sum + pair.qty;
      if (code in state.pairs || sum > total || Object.keys(state.pairs).length >= colors) continue;
      const pairs = { ...state.pairs, [code]: pair };
      const key = `${sum}:${Object.keys(pairs).sort()}`;
      const found = { pairs, sum, short: state.short + Number(isShort), isAmbiguous: state.isAmbiguous };
      const known = next.get(key);
      next.set(key, known ? preferred(known, found) : found);
    }
  }
  return [...next.values()];
}

/** Of two ways to the same codes and sum, the one with fewer codes of one digit. */
function preferred(known: State, found: State): State {
  const differ = Object.keys(found.pairs).some((code) => found.pairs[code].qty !== known.pairs[code].qty);
  const isAmbiguous = found.isAmbiguous || known.isAmbiguous || differ;
  if (found.short < known.short) return { ...found, isAmbiguous };
  return found.short === known.short ? { ...known, isAmbiguous: known.isAmbiguous || isAmbiguous } : known;
}
