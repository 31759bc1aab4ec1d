import * as v from 'valibot';

/** A field of a record from outside that may be missing or null. Of another form it counts as missing, and the rest stays. */
export const maybe = <Schema extends v.GenericSchema>(schema: Schema) =>
  v.fallback(v.optional(schema), undefined);
