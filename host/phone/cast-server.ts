import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** The small server that a phone opens while it casts: it serves the cast page, and the picture handed over last. */
export class CastServer {
  private server: Server | null = null;
  private frame: string | undefined;

  private readonly pages: RequestListener;

  /** `pages` answers everything but the state. */
  constructor(pages: RequestListener) {
    this.pages = pages;
  }

  async start(): Promise<string> {
    this.server ??= createServer((request, response) => {
      if (request.url === '/state') {
        response.setHeader('Access-Control-Allow-Origin', '*');
        response.end(JSON.stringify({ frame: this.frame }));
        return;
      }
      if (request.url === '/') request.url = '/cast.html';
      this.pages(request, response);
    });
    const { server } = this;
    if (!server.listening) await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    server.unref();
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  }

  updateFrame(pngDataUrl: string): void {
    this.frame = pngDataUrl;
  }

  stop(): void {
    this.server?.close();
    this.server?.closeAllConnections();
    this.server = null;
    this.frame = undefined;
  }
}
