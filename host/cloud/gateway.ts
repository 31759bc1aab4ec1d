import * as v from 'valibot';

export interface Caller {
  /** The network address that the request came from. */
  address: string;
  /** Where phones find what this cloud serves, with a slash at its end. */
  cloud: string;
}

/** Ends an operation without its result. The app shows the message. */
export class Refusal extends Error {
  readonly code: number;

  constructor(code: number, message: string) {
    super(message);
    this.code = code;
  }
}

/** Answers the reply's `data`, or a whole reply that was made before. */
export type Operation = (request: unknown, caller: Caller) => Promise<object | undefined>;

/** An operation that runs on checked fields only. */
export const operation =
  <Fields extends v.GenericSchema>(
    fields: Fields,
    run: (fields: v.InferOutput<Fields>, caller: Caller) => Promise<object | undefined>,
  ): Operation =>
  async (request, caller) => {
    const { success, output, issues } = v.safeParse(fields, request, { abortEarly: true });
    if (success) return run(output, caller);
    throw new Refusal(400, issues[0].kind === 'validation' ? issues[0].message : '请求不完整');
  };

/** Characters that show nothing, or turn the direction of what stands beside them. */
const UNSEEN = /[\p{Cc}\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]+/gu;
const plainLine = (text: string): string => text.replace(UNSEEN, ' ').trim();

/** A text that can be read, without blanks around it, of so many characters. */
export const line = (least: number, most: number, message: string) =>
  v.pipe(v.string(), v.transform(plainLine), v.minLength(least, message), v.maxLength(most, message));

/** A whole reply, made and gzipped before. */
export class Packed {
  readonly bytes: Uint8Array<ArrayBuffer>;

  constructor(bytes: Uint8Array<ArrayBuffer>) {
    this.bytes = bytes;
  }
}
