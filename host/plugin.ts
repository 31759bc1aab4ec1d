import { getRequestListener } from '@hono/node-server';
import { Hono } from 'hono';
import type { Connect, Plugin } from 'vite';

const api = new Hono().basePath('/host');

/** Serves what surrounds the app in real life beside its pages: one process, one log. */
export function surroundings(): Plugin {
  const listener = getRequestListener(api.fetch);
  const mount = (middlewares: Connect.Server) =>
    middlewares.use((request, response, next) => {
      if (request.url?.startsWith('/host/')) void listener(request, response);
      else next();
    });
  return {
    name: 'surroundings',
    configureServer: (server) => void mount(server.middlewares),
    configurePreviewServer: (server) => void mount(server.middlewares),
  };
}
