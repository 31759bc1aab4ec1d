/*
 * Plays phones over HTTP, so that pages can call what a phone's native side would do. A request's
 * first path part names a phone, which is made on first mention and then kept in memory with its
 * drawings, cast server, lane and settings. Most calls are posts to an operation's name: the table
 * finds the function, and the JSON array in the body becomes its arguments after the phone.
 * Pictures, page files, tensors and the working picture have routes of their own that carry raw
 * content. Settings can be patched at run time and decide what several operations answer or
 * whether they fail.
 */
import { randomUUID } from 'node:crypto';
import { appendFileSync, readFileSync } from 'node:fs';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { fetchFromPhone, SHARED_TEXT } from '../notes/notes.ts';
import { sendFile } from '../send-file.ts';
import { CastServer } from './cast-server.ts';
import { Drawings } from './drawings.ts';
import { LaneHost } from './lane/lane-host.ts';
import type { Task } from './lane/native-models.ts';
import type { BoxRequest } from './lane/native-readers.ts';
import { lanePage } from './lane/pages.ts';

const ALBUM = fileURLToPath(new URL('./album/', import.meta.url));
const { version } = JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8'));

/** What can be told to a phone, so that a person or a test sees what the app does then. */
interface PhoneSettings {
  /** Operations that fail, by name. */
  failing: string[];
  albumPermission: boolean;
  /** What was copied last in another app. */
  clipboard: string;
  /** Who reads charts: the phone itself, which asks the cloud when it can't, or the cloud alone. */
  reader: 'phone' | 'cloud';
  version: { versionName: string; versionCode: number };
  /**
   * Goes out unchanged as the answer to `checkUpdate`, so an error or a forced update can be
   * played by patching it.
   */
  update: {
    hasUpdate: boolean;
    error?: string;
    versionCode?: number;
    versionName?: string;
    changelog?: string;
    forceUpdate?: boolean;
  };
}

interface Phone {
  name: string;
  drawings: Drawings;
  cast: CastServer;
  settings: PhoneSettings;
  feedbackFile: string;
  /** Where pictures lie that came from elsewhere. */
  pictures: string;
  /** What its native side does while a page of the phone's own reads a chart. */
  lane: LaneHost;
}
/**
 * `never[]` lets functions with different parameter lists share one table. The arguments arrive
 * just as the page sent them.
 */
type Operation = (phone: Phone, ...parameters: never[]) => object | Promise<object | undefined>;

/**
 * What an operation returns is spread over `{ ok: true }`, so an `ok` of its own wins.
 */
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
  getReader: ({ settings }) => ({ reader: settings.reader }),
  getVersionInfo: ({ settings }) => settings.version,
  hasPermission: ({ settings }) => ({ granted: settings.albumPermission }),
  // Nothing is copied here: the page gets back the address it gave.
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
  getClipboardText: ({ settings }) => ({ text: settings.clipboard }),
  httpGetText: async (_phone, url: string) => {
    const reply = await fetchFromPhone(url);
    // This `ok` replaces the outer one, so a 404 from the other server reaches the page as `ok:
    // false` with code 404.
    return { ok: reply.ok, code: reply.status, text: await reply.text() };
  },
  downloadImage: async (phone, url: string) => {
    const reply = await fetchFromPhone(url);
    if (!reply.ok) return { ok: false, reason: `HTTP ${reply.status}` };
    // Only the start of the type counts: `image/png; charset=x` gives `png`, while `image/svg+xml`
    // or a missing header gives nothing.
    const ending = /^image\/(png|jpeg|webp|gif)/.exec(reply.headers.get('Content-Type') ?? '')?.[1];
    if (!ending) return { ok: false, reason: '不是图片' };
    // A random name keeps downloads from overwriting each other, and it fits the pattern that the
    // picture routes accept.
    const picture = `${randomUUID()}.${ending}`;
    await keepPicture(phone, picture, await reply.arrayBuffer());
    // The prefix must match where the host mounts these routes, or the page can't fetch the
    // picture.
    return { uri: `/api/phone/${phone.name}/pictures/${picture}` };
  },
  uploadFeedback: ({ feedbackFile }, uri: string, record: string) => {
    // One record to a line, so a record must not contain a line break itself.
    appendFileSync(feedbackFile, `${record}\n`);
    return uri ? { fileID: uri } : {};
  },
  runTask: ({ lane }, task: Task) => lane.runTask(task),
  laneRead: ({ lane }, request: BoxRequest) => lane.laneRead(request),
  laneDet: ({ lane }, request: Parameters<LaneHost['laneDet']>[0]) => lane.laneDet(request),
  visionOcr: ({ lane }, request: Parameters<LaneHost['visionOcr']>[0]) => lane.visionOcr(request),
};

async function keepPicture({ pictures }: Phone, name: string, content: ArrayBuffer): Promise<void> {
  // Makes the folder with the first picture and does nothing when it is already there.
  await mkdir(pictures, { recursive: true });
  await writeFile(join(pictures, name), Buffer.from(content));
}

/**
 * Allows one dot and no slash, so a name stays inside its folder: `a-1.png` matches, `a.b.png` and
 * `../a.png` don't.
 */
const PICTURE = ':picture{[\\w-]+\\.(?:png|jpe?g|webp|gif)}';
/** A path without a step up, however it is written. */
const PAGE_FILE = ':file{(?:[\\w-]+/)*[\\w-][\\w.-]*}';

function newPhone(folder: string, name: string, pages: RequestListener): Phone {
  // The name becomes a folder, so dots and slashes are refused before any path is built from it.
  if (!/^[\w-]+$/.test(name)) throw new Error(`not a phone's name: ${name}`);
  return {
    name,
    pictures: join(folder, name, 'pictures'),
    drawings: new Drawings(join(folder, name)),
    cast: new CastServer(pages),
    lane: new LaneHost(),
    feedbackFile: join(folder, name, 'feedback.jsonl'),
    settings: {
      failing: [],
      albumPermission: true,
      clipboard: SHARED_TEXT,
      reader: 'cloud',
      version: { versionName: version, versionCode: 1 },
      update: { hasUpdate: false },
    },
  };
}

/** The phones that pages run on: each name is a phone of its own, with its own files and settings. */
export function createPhones(folder: string, pages: RequestListener) {
  const phones = new Map<string, Phone>();
  const phoneOf = (name: string): Phone => {
    const phone = phones.get(name) ?? newPhone(folder, name, pages);
    // Reached only when the name was accepted, so a refused name leaves no entry behind.
    phones.set(name, phone);
    return phone;
  };

  // Order matters: the post route for any operation comes last, or it would take `working-picture`
  // for an operation's name.
  return new Hono()
    .get('/album', async (context) => context.json((await readdir(ALBUM)).sort()))
    .get(`/album/${PICTURE}`, async (context) => sendFile(join(ALBUM, context.req.param('picture'))))
    .get(`/:phone/pictures/${PICTURE}`, async (context) =>
      sendFile(join(phoneOf(context.req.param('phone')).pictures, context.req.param('picture'))),
    )
    .put(`/:phone/pictures/${PICTURE}`, async (context) => {
      const { phone, picture } = context.req.param();
      // A picture put under a name already in use replaces the earlier one.
      await keepPicture(phoneOf(phone), picture, await context.req.arrayBuffer());
      return context.json({ ok: true });
    })
    .get(`/:phone/pages/${PAGE_FILE}`, (context) => lanePage(context.req.param('file')))
    .post('/:phone/tensors/:file', async (context) => {
      const { phone, file } = context.req.param();
      phoneOf(phone).lane.files.put(file, await context.req.arrayBuffer());
      return context.json({ ok: true });
    })
    .get('/:phone/tensors/:file', (context) => {
      const { phone, file } = context.req.param();
      // Copies the bytes into an array whose buffer holds nothing else.
      return context.body(new Uint8Array(phoneOf(phone).lane.files.take(file)));
    })
    .get('/:phone/working-picture', (context) =>
      context.body(phoneOf(context.req.param('phone')).lane.workingPicture),
    )
    .post('/:phone/working-picture', async (context) => {
      const picture = new Uint8Array(await context.req.arrayBuffer());
      const { lane } = phoneOf(context.req.param('phone'));
      // A picture that can't be written is reported in the body with status 200, as failed
      // operations are.
      return context.json(
        await lane.writeRgba(picture).then(
          (written) => ({ ok: true, ...written }),
          (error: Error) => ({ ok: false, error: error.message }),
        ),
      );
    })
    .patch('/:phone/settings', async (context) =>
      context.json(Object.assign(phoneOf(context.req.param('phone')).settings, await context.req.json())),
    )
    .post('/:phone/:operation', async (context) => {
      const { phone: name, operation } = context.req.param();
      try {
        const phone = phoneOf(name);
        // Checked before the lookup, so a told failure comes before anything is done, even the
        // reading of the arguments.
        if (phone.settings.failing.includes(operation)) throw new Error(`${operation} was told to fail`);
        // Looks at the table's own names only; otherwise inherited ones such as `toString` would
        // pass as operations.
        if (!Object.hasOwn(OPERATIONS, operation)) throw new Error(`a phone can't ${operation}`);
        // The body must be an array: `["a", "data:…"]` posted to `saveDrawing` gives `name` and
        // `dataUrl`.
        const parameters = (await context.req.json()) as never[];
        return context.json({ ok: true, ...(await OPERATIONS[operation](phone, ...parameters)) });
      } catch (error) {
        // A refused phone name, a broken body and a failing operation all end here, with status
        // 200 and `ok: false`.
        return context.json({ ok: false, error: (error as Error).message });
      }
    });
}
