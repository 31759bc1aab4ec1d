/*
 * Puts the phones, projector boxes, recognition and cloud under `/api` in Vite's own server, for
 * development and preview alike. Requests to other paths go on to Vite. In development it also
 * adds the phone's bridges to the app's pages, prints the projector's address and ties the
 * engine's end to the server's.
 */
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import type { Connect, Plugin, ViteDevServer } from 'vite';
import { createCloud } from './cloud/cloud.ts';
import { openDatabase } from './cloud/database.ts';
import { dataFolder } from './data-folder.ts';
import { createPhones } from './phone/phone.ts';
import { createProjectorBoxes } from './projector-box/boxes.ts';
import { recognition, stopEngine, warmUp } from './recognition/recognition.ts';

/** What installed apps, whose pages come from elsewhere, ask of the cloud. */
const OPEN_TO_ALL = /^\/api\/(gateway|patterns\/|files\/)/;

/** Any other page in the same browser could otherwise delete the drawings of the phones played here. */
const isFromElsewhere = ({ url = '', headers }: IncomingMessage): boolean =>
  headers['sec-fetch-site'] === 'cross-site' && !OPEN_TO_ALL.test(url);

/** Serves what surrounds the app in real life beside its pages: one process, one log. */
export function surroundings(): Plugin {
  // Waits for the database before adding the handler, so no request meets a half-built host.
  const mount = async (middlewares: Connect.Server) => {
    const data = dataFolder();
    const host = new Hono()
      .basePath('/api')
      .route('/phone', createPhones(join(data, 'phones'), middlewares))
      .route('/projector-box', createProjectorBoxes())
      .route('/', recognition)
      .route('/', createCloud(await openDatabase(data)));
    const listener = getRequestListener(host.fetch);
    middlewares.use((request, response, next) => {
      // Without this step to `next`, Vite would never get to serve its pages.
      if (!request.url?.startsWith('/api/')) next();
      else if (isFromElsewhere(request)) response.writeHead(403).end();
      else void listener(request, response);
    });
  };
  return {
    name: 'surroundings',
    transformIndexHtml: {
      order: 'pre',
      // There is no `server` during a build, so built pages go without the script, as do the pages
      // under `/host/`.
      handler: (_html, { server, path }) =>
        server && !path.startsWith('/host/')
          ? [
              {
                tag: 'script',
                attrs: { type: 'module', src: '/host/phone/bridges.ts' },
                injectTo: 'head-prepend',
              },
            ]
          : [],
    },
    configureServer: async (server) => {
      await mount(server.middlewares);
      printProjectorPage(server);
      // Test runs skip the warm-up.
      if (server.config.mode !== 'test') warmUp();
      // In middleware mode Vite has no HTTP server of its own, hence the `?.`.
      server.httpServer?.once('close', stopEngine);
    },
    configurePreviewServer: (server) => mount(server.middlewares),
  };
}

function printProjectorPage(server: ViteDevServer): void {
  // Keeps the original, bound to its server, because the replacement below still calls it first.
  const printUrls = server.printUrls.bind(server);
  server.printUrls = () => {
    printUrls();
    const [address] = server.resolvedUrls?.local ?? [];
    server.config.logger.info(`  ➜  Projector: ${address}host/projector-box/`);
  };
}
