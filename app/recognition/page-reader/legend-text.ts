/** Glyphs that small or blurred print makes alike, each with what it may really be. */
const ALIKE: Record<string, string> = {
  0: 'ODQ',
  O: '0DQ',
  D: '0O',
  Q: '0O',
  1: 'ILT',
  I: '1LT',
  L: '1I',
  T: '1I',
  5: 'S',
  S: '5',
  2: 'Z',
  Z: '2',
  8: 'B',
  B: '8',
  6: 'G',
  G: '6',
  4: 'A',
  A: '4',
  M: 'HN',
  H: 'MN',
  N: 'MH',
  U: 'V',
  V: 'UY',
  Y: 'V',
  C: 'G0',
  P: 'R',
  R: 'P',
};

/** The code that a text stands for, with one glyph mended where that gives a single code. */
export function mendedCode(text: string, codes: ReadonlySet<string>): string | null {
  if (text.length < 2 || text.length > 4) return null;
  if (codes.has(text)) return text;
  const mended = new Set<string>();
  [...text].forEach((glyph, at) => {
    for (const other of ALIKE[glyph] ?? '') {
      const code = text.slice(0, at) + other + text.slice(at + 1);
      if (codes.has(code)) mended.add(code);
    }
  });
  return mended.size === 1 ? [...mended][0] : null;
}

/** The quantities that a legend's text gives for codes: "C21 186 H2 43", also where its gaps were lost. */
export function quantitiesIn(text: string, codes: ReadonlySet<string>): Map<string, number> {
  const found = new Map<string, number>();
  const add = (code: string, digits: string) => {
    if (Number(digits) > 0) found.set(code, Number(digits));
  };
  const words = text
    .toUpperCase()
    .split(/\s+/)
    .map((word) => word.replace(/[^A-Z0-9]/g, ''));
  let rest = '';
  for (let i = 0; i <= words.length; i++) {
    const code = /^[A-Z]/.test(words[i] ?? '') && mendedCode(words[i], codes);
    const isPair = code && /^\d{1,4}$/.test(words[i + 1] ?? '');
    if (i < words.length && !isPair) {
      rest += words[i];
      continue;
    }
    scanUnparted(rest, codes, add);
    rest = '';
    if (code) add(code, words[++i]);
  }
  return found;
}

function scanUnparted(text: string, codes: ReadonlySet<string>, add: (code: string, digits: string) => void) {
  for (let at = 0; at < text.length; ) {
    const pair = [4, 3, 2].flatMap((length) => {
      const code = mendedCode(text.slice(at, at + length), codes);
      const digits = /^\d{1,4}/.exec(text.slice(at + length))?.[0];
      return code && digits ? [{ code, digits, length }] : [];
    })[0];
    if (pair) add(pair.code, pair.digits);
    at += pair ? pair.length + pair.digits.length : 1;
  }
}
