/*
 * Keeps a phone's drawings in one folder and its exported pictures in a second one beside it.
 * Names from callers go through one check before they become paths, and saves go through one write
 * that replaces a file in a single step. Results are plain objects, while a bad name, a missing
 * file or a text that is no data URL throws.
 */
import {
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

const DATA_URL = /^data:[\w/+.-]+;base64,/;

/** The phone's drawings as files in a folder: pictures, thumbnails and their metadata, side by side. */
export class Drawings {
  private readonly folder: string;
  private readonly gallery: string;

  constructor(phone: string) {
    this.folder = join(phone, 'drawings');
    this.gallery = join(phone, 'gallery');
    mkdirSync(this.folder, { recursive: true });
    mkdirSync(this.gallery, { recursive: true });
  }

  listDrawings() {
    const names = readdirSync(this.folder);
    // A thumbnail such as drawing_1_thumb.jpg lies in the same folder but doesn't end in .png, and
    // neither does a half-written drawing_1.png.new, so the list holds pictures only.
    const list = names
      .filter((name) => /^drawing_.*\.png$/.test(name))
      .map((name) => {
        const thumb = thumbOf(name);
        const { mtimeMs, size } = statSync(this.path(name));
        return {
          name,
          path: name,
          thumb: names.includes(thumb) ? thumb : '',
          mtime: Math.round(mtimeMs),
          size,
        };
      });
    // Newest first. Drawings of the same rounded millisecond go by name, backwards: drawing_2.png
    // before drawing_1.png, so the order is the same on each call.
    return { list: list.sort((a, b) => b.mtime - a.mtime || (a.name < b.name ? 1 : -1)) };
  }

  saveDrawing(name: string, dataUrl: string) {
    return this.write(name, decode(dataUrl));
  }

  saveThumb(name: string, dataUrl: string) {
    return this.write(name, decode(dataUrl));
  }

  saveMeta(name: string, text: string) {
    return this.write(name, text);
  }

  loadMeta(name: string) {
    return { data: readFileSync(this.path(name), 'utf8') };
  }

  deleteMeta(name: string) {
    rmSync(this.path(name));
    return {};
  }

  loadDrawing(name: string) {
    const type = name.endsWith('.png') ? 'image/png' : 'image/jpeg';
    return { dataUrl: `data:${type};base64,${readFileSync(this.path(name), 'base64')}` };
  }

  deleteDrawing(name: string) {
    rmSync(this.path(name));
    // A drawing may have no thumbnail, so its absence is no error here. A missing picture has
    // already thrown on the line before.
    rmSync(this.path(thumbOf(name)), { force: true });
    return {};
  }

  exportToGallery(name: string, galleryName: string) {
    copyFileSync(this.path(name), join(this.gallery, plainName(galleryName)));
    return {};
  }

  private path(name: string): string {
    return join(this.folder, plainName(name));
  }

  /** Whole or not at all: what was there before stays until the new file is complete. */
  private write(name: string, content: string | Buffer) {
    const path = this.path(name);
    // The new file lies in the same folder, so that the rename only swaps names. If writing fails,
    // the old file hasn't been touched.
    writeFileSync(`${path}.new`, content);
    renameSync(`${path}.new`, path);
    return { path: name };
  }
}

/**
 * A name that doesn't end in .png comes back unchanged.
 */
const thumbOf = (name: string): string => name.replace(/\.png$/, '_thumb.jpg');

function plainName(name: string): string {
  // The first character can't be a dot and no slash is allowed, so `..` and `a/b.png` are refused
  // and a joined path stays in its folder.
  if (!/^[\w-][\w.-]*$/.test(name)) throw new Error(`not a file name: ${name}`);
  return name;
}

function decode(dataUrl: string): Buffer {
  if (!DATA_URL.test(dataUrl)) throw new Error('not a picture');
  return Buffer.from(dataUrl.replace(DATA_URL, ''), 'base64');
}
