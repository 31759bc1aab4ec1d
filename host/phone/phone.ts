import { appendFileSync, readFileSync } from 'node:fs';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { sendFile } from '../send-file.ts';
import { CastServer } from './cast-server.ts';
import { Drawings } from './drawings.ts';

const ALBUM = fileURLToPath(new URL('./album/', import.meta.url));
const { version } = JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8'));

/** What can be told to a phone, so that a person or a test sees what the app does then. */
interface PhoneSettings {
  /** Operations that fail, by name. */
  failing: string[];
  albumPermission: boolean;
  version: { versionName: string; versionCode: number };
  update: {
    hasUpdate: boolean;
    error?: string;
    versionCode?: number;
    versionName?: string;
    changelog?: string;
    forceUpdate?: boolean;
  };
}

type Phone = { drawings: Drawings; cast: CastServer; settings: PhoneSettings; feedbackFile: string };
type Operation = (phone: Phone, ...parameters: never[]) => object | Promise<object>;

const OPERATIONS: Record<string, Operation> = {
  listDrawings: ({ drawings }) => drawings.listDrawings(),
  saveDrawing: ({ drawings }, name: string, dataUrl: string) => drawings.saveDrawing(name, dataUrl),
  saveThumb: ({ drawings }, name: string, dataUrl: string) => drawings.saveThumb(name, dataUrl),
  saveMeta: ({ drawings }, name: string, text: string) => drawings.saveMeta(name, text),
  loadMeta: ({ drawings }, name: string) => drawings.loadMeta(name),
  deleteMeta: ({ drawings }, name: string) => drawings.deleteMeta(name),
  loadDrawing: ({ drawings }, path: string) => drawings.loadDrawing(path),
  deleteDrawing: ({ drawings }, path: string) => drawings.deleteDrawing(path),
  exportToGallery: ({ drawings }, path: string, name: string) => drawings.exportToGallery(path, name),
  getVersionInfo: ({ settings }) => settings.version,
  hasPermission: ({ settings }) => ({ granted: settings.albumPermission }),
  cacheImage: (_phone, uri: string) => ({ uri }),
  checkUpdate: ({ settings }) => settings.update,
  startCasting: async ({ cast }) => ({ address: await cast.start() }),
  updateFrame: ({ cast }, pngDataUrl: string) => {
    cast.updateFrame(pngDataUrl);
    return {};
  },
  stopCasting: ({ cast }) => {
    cast.stop();
    return {};
  },
  uploadFeedback: ({ feedbackFile }, uri: string, record: string) => {
    appendFileSync(feedbackFile, `${record}\n`);
    return uri ? { fileID: uri } : {};
  },
};

const PICTURE = ':picture{[\\w-]+\\.(?:png|jpe?g|webp|gif)}';

/** The phones that pages run on: each name is a phone of its own, with its own files and settings. */
export function createPhones(folder: string, pages: RequestListener) {
  const phones = new Map<string, Phone>();
  const phoneOf = (name: string): Phone => {
    const known = phones.get(name);
    if (known) return known;
    if (!/^[\w-]+$/.test(name)) throw new Error(`not a phone's name: ${name}`);
    const phone: Phone = {
      drawings: new Drawings(join(folder, name)),
      cast: new CastServer(pages),
      feedbackFile: join(folder, name, 'feedback.jsonl'),
      settings: {
        failing: [],
        albumPermission: true,
        version: { versionName: version, versionCode: 1 },
        update: { hasUpdate: false },
      },
    };
    phones.set(name, phone);
    return phone;
  };

  const picturesOf = (name: string) => {
    phoneOf(name);
    return join(folder, name, 'pictures');
  };

  return new Hono()
    .get('/album', async (context) => context.json((await readdir(ALBUM)).sort()))
    .get(`/album/${PICTURE}`, async (context) => sendFile(join(ALBUM, context.req.param('picture'))))
    .get(`/:phone/pictures/${PICTURE}`, async (context) =>
      sendFile(join(picturesOf(context.req.param('phone')), context.req.param('picture'))),
    )
    .put(`/:phone/pictures/${PICTURE}`, async (context) => {
      const pictures = picturesOf(context.req.param('phone'));
      await mkdir(pictures, { recursive: true });
      await writeFile(
        join(pictures, context.req.param('picture')),
        Buffer.from(await context.req.arrayBuffer()),
      );
      return context.json({ ok: true });
    })
    .patch('/:phone/settings', async (context) =>
      context.json(Object.assign(phoneOf(context.req.param('phone')).settings, await context.req.json())),
    )
    .post('/:phone/:operation', async (context) => {
      const { phone: name, operation } = context.req.param();
      try {
        const phone = phoneOf(name);
        if (phone.settings.failing.includes(operation)) throw new Error(`${operation} was told to fail`);
        const parameters = (await context.req.json()) as never[];
        return context.json({ ok: true, ...(await OPERATIONS[operation](phone, ...parameters)) });
      } catch (error) {
        return context.json({ ok: false, error: (error as Error).message });
      }
    });
}
