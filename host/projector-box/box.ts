import { randomBytes } from 'node:crypto';
import type { HttpBindings } from '@hono/node-server';
import { type Context, Hono, type Next } from 'hono';

/** The box gives the remote back its own functions when the app has been silent for so long. */
const PASSTHROUGH_ENDS_MS = 6000;
const REQUESTS_KEPT = 500;

/** What can be told to the box, so that a person or a test sees how the app copes. */
export interface BoxSettings {
  /** How long each answer takes. */
  delayMs: number;
  /** Paths whose requests are cut off, for example "/frame". */
  dropping: string[];
  /** No token is good enough. */
  refusing: boolean;
  /** Not on the network: nothing is ever answered. */
  gone: boolean;
}

/** What the box does with every picture before it throws light. */
export interface BoxPicture {
  rotate: number;
  scale: number;
  mirror: number;
  panx: number;
  pany: number;
  brightness: number;
  aspectx: number;
}

export type BoxState = ReturnType<ProjectorBox['state']>;

const NEUTRAL = { rotate: 0, scale: 1, mirror: 0, panx: 0, pany: 0, aspectx: 1 };

const NEVER = new Promise<never>(() => {});

type Env = { Bindings: HttpBindings };

/** A projector as the app meets it on the local network: two small servers, a remote control and a lamp. */
export class ProjectorBox {
  readonly token = randomBytes(8).toString('hex');
  readonly settings: BoxSettings = { delayMs: 0, dropping: [], refusing: false, gone: false };
  readonly requests: { at: number; method: string; address: string; status: number }[] = [];
  frame: Buffer | null = null;

  private readonly picture: BoxPicture = { ...NEUTRAL, brightness: 10 };
  private frames = 0;
  private showsCode = true;
  private keys: string[] = [];
  private passthrough = false;
  private heardAt = 0;

  /** The text of the code that the box shows until it has a picture. */
  readonly code: string;

  constructor(notifyUrl: string, frameUrl: string) {
    this.code = `zq://activate?notify=${notifyUrl}&frame=${frameUrl}&token=${this.token}`;
  }

  state() {
    const { code, frames, picture, settings, showsCode } = this;
    return { code, frames, picture, settings, showsCode, passthrough: this.inPassthrough() };
  }

  /** A press on the box's own remote. */
  press(key: string): void {
    if (this.inPassthrough()) {
      this.keys.push(key);
      return;
    }
    const { picture } = this;
    if (key === 'up') picture.scale = Math.min(5, picture.scale + 0.1);
    if (key === 'down') picture.scale = Math.max(0.1, picture.scale - 0.1);
    if (key === 'left') picture.rotate = (picture.rotate + 270) % 360;
    if (key === 'right') picture.rotate = (picture.rotate + 90) % 360;
    if (key === 'ok') Object.assign(picture, NEUTRAL);
    if (key === 'back') this.showsCode = true;
  }

  /** Answers what is sent to the notify base. */
  readonly notifyPort = this.port()
    .get('/ota/version', (context) => context.json({ version: '1.0.0' }))
    .use(this.checkToken)
    .get('/activate', (context) => context.json({ ok: true }))
    .get('/control', (context) => this.control(context, ['rotate', 'scale', 'mirror']));

  /** Answers what is sent to the frame base. */
  readonly framePort = this.port()
    .use(this.checkToken)
    .post('/frame', async (context) => {
      this.frame = Buffer.from(await context.req.text(), 'base64');
      this.frames++;
      this.showsCode = false;
      this.heardAt = Date.now();
      return context.json({ ok: true });
    })
    .get('/keys', (context) => {
      this.heardAt = Date.now();
      return context.json({ keys: this.keys.splice(0) });
    })
    .get('/control', (context) =>
      this.control(context, ['rotate', 'scale', 'mirror', 'panx', 'pany', 'brightness', 'aspectx']),
    );

  private port(): Hono<Env> {
    return new Hono<Env>().use(async (context, next) => {
      const { settings } = this;
      const { method, path, url } = context.req;
      if (settings.gone) return NEVER;
      if (settings.delayMs) await new Promise((resolve) => setTimeout(resolve, settings.delayMs));
      if (settings.dropping.includes(path)) {
        context.env.incoming.destroy();
        return NEVER;
      }
      const at = Date.now();
      await next();
      // A page may read the answer. OPTIONS finds nothing here, so a request with headers of its own never arrives.
      context.header('Access-Control-Allow-Origin', '*');
      this.requests.push({ at, method, address: url, status: context.res.status });
      this.requests.splice(0, this.requests.length - REQUESTS_KEPT);
    });
  }

  private get checkToken() {
    return async (context: Context, next: Next) => {
      if (this.settings.refusing || context.req.query('token') !== this.token) {
        return context.text('wrong token', 403);
      }
      return next();
    };
  }

  private control(context: Context, takes: (keyof BoxPicture)[]): Response {
    const query = context.req.query();
    for (const name of takes) if (query[name]) this.picture[name] = Number(query[name]);
    if (query.reset === '1') Object.assign(this.picture, NEUTRAL);
    if (query.exitqr === '1') this.showsCode = true;
    if (query.passthrough) {
      this.passthrough = query.passthrough === '1';
      this.keys = [];
      this.heardAt = Date.now();
    }
    return context.json({ ok: true });
  }

  private inPassthrough(): boolean {
    if (Date.now() - this.heardAt > PASSTHROUGH_ENDS_MS) this.passthrough = false;
    return this.passthrough;
  }
}
