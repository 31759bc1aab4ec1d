import { HTTPException } from 'hono/http-exception';
import * as v from 'valibot';

const Place = v.pipe(v.number(), v.finite());
// Beyond what any picture shows, a lattice would keep the engine busy for hours, and all others waiting.
const Count = v.pipe(v.number(), v.minValue(1), v.maxValue(2000));
const Pitch = v.pipe(v.number(), v.minValue(1), v.maxValue(4000));

/** A lattice that a person confirmed, in the picture's own pixels. */
export const ConfirmedLattice = v.object({
  originX: Place,
  originY: Place,
  pitchX: Pitch,
  pitchY: Pitch,
  cols: Count,
  rows: Count,
});

/** The same as the reading of a legend alone takes it, and the box that the legend was framed with. */
export const FittedLattice = v.object({ cell: Pitch, offX: Place, offY: Place, cols: Count, rows: Count });
export type FittedLattice = v.InferOutput<typeof FittedLattice>;
export const LegendBox = v.object({ x0: Place, x1: Place, y0: Place, y1: Place });
export type LegendBox = v.InferOutput<typeof LegendBox>;

/** What a request says of a `name` in JSON; undefined when it says nothing. */
export function fieldOf<Schema extends v.GenericSchema>(
  schema: Schema,
  name: string,
  text: string | undefined,
): v.InferOutput<Schema> | undefined {
  if (!text) return undefined;
  try {
    return v.parse(schema, JSON.parse(text));
  } catch (error) {
    throw new HTTPException(400, { message: `${name}: ${(error as Error).message}` });
  }
}
