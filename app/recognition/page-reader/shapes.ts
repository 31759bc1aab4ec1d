import table from './shapes.json' with { type: 'json' };

/** A character as it fills its own box: how much ink lies in each part of it, row by row. */
export interface Shape {
  /** Width by height. */
  aspect: number;
  ink: number[];
}

export const COLUMNS = 8;
export const ROWS = 12;

const SHAPES = new Map(
  Object.entries(table).map(([character, forms]): [string, Shape[]] => [
    character,
    forms.map((form) => {
      const [aspect, ink] = form.split(' ');
      return { aspect: Number(aspect), ink: [...ink].map((share) => Number(share) / 9) };
    }),
  ]),
);

/** The forms that a character has in the faces that charts are printed with. */
export const shapesOf = (character: string): Shape[] => SHAPES.get(character) ?? [];
