/** A step where either answer would do. */
export const ANY = 255;

/** A character's place among those that a model can answer, of which "?" is any other one. */
export const classIn =
  (characters: string) =>
  (text: string): number => {
    const known = characters.indexOf(/[×X]/.test(text) ? 'x' : text);
    return known < 0 ? characters.indexOf('?') : known;
  };

/** What the model should say at each step: a character in its middle, nothing where two meet and beside the line. */
export function answersAt(
  characters: readonly number[],
  places: readonly number[],
  count: number,
  space: number,
): Uint8Array {
  const steps = new Uint8Array(count).fill(ANY);
  const outside = (place: number) => place < places[0] - 0.5 || place > places[places.length - 1] + 0.5;
  for (let step = 0; step < count; step++) if (outside(step + 0.5)) steps[step] = 0;
  for (const [i, character] of characters.entries()) {
    const [from, to] = [places[i], places[i + 1]];
    if (i > 0 && character !== characters[i - 1]) continue;
    // Only between equal characters does the answer need a pause.
    const meets = Math.round(from - 0.5);
    if (i > 0 && character !== space && to - from > 1.5 && meets >= 0 && meets < count) steps[meets] = 0;
  }
  for (const [i, character] of characters.entries()) {
    const [from, to] = [places[i], places[i + 1]];
    const reach = 0.22 * (to - from);
    const centre = (from + to) / 2 - 0.5;
    for (let step = Math.round(centre - reach); step <= Math.round(centre + reach); step++) {
      if (step >= 0 && step < count && steps[step] !== 0) steps[step] = character;
    }
  }
  return steps;
}
