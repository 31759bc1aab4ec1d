import type { FloatTensor, ModelSession } from './sessions.ts';

type Answer = Record<string, Float32Array>;

/**
 * The same model for one chart, whose cells are looked at again and again: to find the lattice, to judge its edges and
 * rulers, and to read it. What was seen before is answered from memory.
 */
export function rememberingModel(model: ModelSession): ModelSession {
  const known = new Map<number, Answer>();
  return {
    ...model,
    async run(inputs) {
      const [[name, { data, dims }]] = Object.entries(inputs);
      const [count, ...shape] = dims;
      const size = data.length / count;
      const keys = Array.from({ length: count }, (_, i) => keyOf(data.subarray(i * size, (i + 1) * size)));
      const unseen = keys.flatMap((key, i) => (known.has(key) ? [] : [i]));
      if (unseen.length) {
        const some = new Float32Array(unseen.length * size);
        for (const [to, i] of unseen.entries()) some.set(data.subarray(i * size, (i + 1) * size), to * size);
        const answers = await model.run({ [name]: { data: some, dims: [unseen.length, ...shape] } });
        for (const [at, i] of unseen.entries()) known.set(keys[i], partOf(answers, at, unseen.length));
      }
      return joined(keys.map((key) => known.get(key) ?? {}));
    },
  };
}

/** Fifty-three bits: among all cells that a chart could have, no two are taken for each other. */
function keyOf(values: Float32Array): number {
  let [one, other] = [0, 0];
  for (const word of new Int32Array(values.buffer, values.byteOffset, values.length)) {
    one = Math.imul(one ^ word, 0x01000193) ^ (one >>> 15);
    other = Math.imul(other + word, 0x5bd1e995) ^ (other >>> 13);
  }
  return (one >>> 0) * 2 ** 21 + (other >>> 11);
}

const partOf = (answers: Record<string, FloatTensor>, at: number, count: number): Answer =>
  Object.fromEntries(
    Object.entries(answers).map(([name, { data }]) => {
      const size = data.length / count;
      return [name, data.slice(at * size, (at + 1) * size)];
    }),
  );

function joined(parts: readonly Answer[]): Record<string, FloatTensor> {
  return Object.fromEntries(
    Object.entries(parts[0]).map(([name, { length }]) => {
      const data = new Float32Array(parts.length * length);
      for (const [i, part] of parts.entries()) data.set(part[name], i * length);
      return [name, { data, dims: [parts.length, length] }];
    }),
  );
}
