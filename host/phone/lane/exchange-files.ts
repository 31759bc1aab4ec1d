import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Tensors larger than this cross as files, in pieces that a page can carry as text. */
const LARGEST_INLINE = 4_194_304;

/** Files through which a page and the phone's model runtime hand each other large tensors. */
export class ExchangeFiles {
  readonly #folder: string;
  #given = 0;

  constructor(folder: string) {
    this.#folder = folder;
  }

  #path(file: string): string {
    if (!/^[\w.-]+$/.test(file)) throw new Error(`not a file's name: ${file}`);
    return join(this.#folder, file);
  }

  async write(file: string, index: number, base64: string): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    await writeFile(this.#path(file), Buffer.from(base64, 'base64'), { flag: index ? 'a' : 'w' });
  }

  async read(file: string, offset: number, length: number): Promise<{ b64: string; eof: boolean }> {
    const content = await readFile(this.#path(file));
    const piece = content.subarray(offset, offset + length);
    return { b64: piece.toString('base64'), eof: offset + length >= content.length };
  }

  delete(file: string): Promise<void> {
    return rm(this.#path(file));
  }

  /** An input that a page has written, which nobody needs again. */
  async take(file: string): Promise<Buffer> {
    const content = await readFile(this.#path(file));
    await this.delete(file);
    return content;
  }

  /** An output as a page gets it. */
  async give(bytes: Buffer): Promise<{ b64: string } | { file: string; bytes: number }> {
    if (bytes.length <= LARGEST_INLINE) return { b64: bytes.toString('base64') };
    const file = `out-${++this.#given}.f32`;
    await mkdir(this.#folder, { recursive: true });
    await writeFile(this.#path(file), bytes);
    return { file, bytes: bytes.length };
  }
}
