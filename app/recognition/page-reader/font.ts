/** A plain hand of 5 × 7 cells, as charts are printed in: each glyph's rows from the top, parted by spaces. */
const FONT: Record<string, string> = {
  0: '.###. #...# #..## #.#.# ##..# #...# .###.',
  1: '..#.. .##.. ..#.. ..#.. ..#.. ..#.. .###.',
  2: '.###. #...# ....# ...#. ..#.. .#... #####',
  3: '##### ...#. ..#.. ...#. ....# #...# .###.',
  4: '...#. ..##. .#.#. #..#. ##### ...#. ...#.',
  5: '##### #.... ####. ....# ....# #...# .###.',
  6: '..##. .#... #.... ####. #...# #...# .###.',
  7: '##### ....# ...#. ..#.. .#... .#... .#...',
  8: '.###. #...# #...# .###. #...# #...# .###.',
  9: '.###. #...# #...# .#### ....# ...#. .##..',
  A: '.###. #...# #...# ##### #...# #...# #...#',
  B: '####. #...# #...# ####. #...# #...# ####.',
  C: '.###. #...# #.... #.... #.... #...# .###.',
  D: '####. #...# #...# #...# #...# #...# ####.',
  E: '##### #.... #.... ####. #.... #.... #####',
  F: '##### #.... #.... ####. #.... #.... #....',
  G: '.###. #...# #.... #.### #...# #...# .###.',
  H: '#...# #...# #...# ##### #...# #...# #...#',
  I: '.###. ..#.. ..#.. ..#.. ..#.. ..#.. .###.',
  J: '..### ...#. ...#. ...#. ...#. #..#. .##..',
  K: '#...# #..#. #.#.. ##... #.#.. #..#. #...#',
  L: '#.... #.... #.... #.... #.... #.... #####',
  M: '#...# ##.## #.#.# #.#.# #...# #...# #...#',
  N: '#...# ##..# #.#.# #..## #...# #...# #...#',
  O: '.###. #...# #...# #...# #...# #...# .###.',
  P: '####. #...# #...# ####. #.... #.... #....',
  Q: '.###. #...# #...# #...# #.#.# #..#. .##.#',
  R: '####. #...# #...# ####. #.#.. #..#. #...#',
  S: '.#### #.... #.... .###. ....# ....# ####.',
  T: '##### ..#.. ..#.. ..#.. ..#.. ..#.. ..#..',
  U: '#...# #...# #...# #...# #...# #...# .###.',
  V: '#...# #...# #...# #...# #...# .#.#. ..#..',
  W: '#...# #...# #...# #.#.# #.#.# ##.## #...#',
  X: '#...# #...# .#.#. ..#.. .#.#. #...# #...#',
  Y: '#...# #...# .#.#. ..#.. ..#.. ..#.. ..#..',
  Z: '##### ....# ...#. ..#.. .#... #.... #####',
};

/** Other ways to write a digit, which only occur in larger print. */
const OTHER_DIGITS: [digit: string, rows: string][] = [
  ['1', '.##.. #.#.. ..#.. ..#.. ..#.. ..#.. #####'],
  ['1', '..#.. ..#.. ..#.. ..#.. ..#.. ..#.. ..#..'],
  ['1', '...## ..### ##.## #..## ...## ...## ...##'],
  ['7', '##### ....# ...#. ..#.. ..#.. ..#.. ..#..'],
];

/** A glyph cropped to its ink, so that a narrow one too fills what was seen of it. */
export interface Glyph {
  width: number;
  height: number;
  /** Row by row. */
  ink: Uint8Array;
}

function glyphOf(text: string): Glyph {
  const rows = text.split(' ').filter((row) => row.includes('#'));
  const left = Math.min(...rows.map((row) => row.indexOf('#')));
  const width = Math.max(...rows.map((row) => row.lastIndexOf('#'))) + 1 - left;
  const ink = rows.flatMap((row) => [...row.slice(left, left + width)].map((cell) => Number(cell === '#')));
  return { width, height: rows.length, ink: Uint8Array.from(ink) };
}

export const DIGITS = [...'0123456789'];
export const GLYPHS = [...DIGITS, ...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

const PLAIN = new Map(GLYPHS.map((name) => [name, [glyphOf(FONT[name])]]));
const WITH_OTHERS = new Map(
  DIGITS.map((name) => [
    name,
    [FONT[name], ...OTHER_DIGITS.filter(([digit]) => digit === name).map(([, rows]) => rows)].map(glyphOf),
  ]),
);

/** The glyph in all the forms that larger print gives it. */
export const formsOf = (name: string, isNumber: boolean): Glyph[] =>
  ((isNumber && WITH_OTHERS.get(name)) || PLAIN.get(name)) as Glyph[];
