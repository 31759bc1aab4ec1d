/** Tensors larger than this don't cross as text. */
const LARGEST_INLINE = 4_194_304;

/** Large tensors on their way between a page and the phone's model runtime; each is taken once. */
export class ExchangeFiles {
  readonly #files = new Map<string, Buffer>();
  #given = 0;

  put(file: string, content: ArrayBuffer): void {
    this.#files.set(file, Buffer.from(content));
  }

  take(file: string): Buffer {
    const content = this.#files.get(file);
    if (!content) throw new Error(`no file ${file}`);
    this.#files.delete(file);
    return content;
  }

  /** An output as a page gets it. */
  give(bytes: Buffer): { b64: string } | { file: string; bytes: number } {
    if (bytes.length <= LARGEST_INLINE) return { b64: bytes.toString('base64') };
    const file = `out-${++this.#given}.f32`;
    this.#files.set(file, bytes);
    return { file, bytes: bytes.length };
  }
}
