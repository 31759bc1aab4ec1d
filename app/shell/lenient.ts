import * as v from 'valibot';

/** A field of a record from outside that may be missing or null. Of another form it counts as missing, and the rest stays. */
export const maybe = <Schema extends v.GenericSchema>(schema: Schema) =>
  v.fallback(v.optional(schema), undefined);

/** A list that keeps what can be read of it: one odd entry hides no others. */
export const listOf = <Schema extends v.GenericSchema>(entry: Schema) =>
  v.pipe(
    v.array(v.unknown()),
    v.transform((entries) =>
      entries.flatMap((candidate): v.InferOutput<Schema>[] => {
        const result = v.safeParse(entry, candidate);
        return result.success ? [result.output] : [];
      }),
    ),
  );
