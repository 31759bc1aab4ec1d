import { chromium, type Page } from 'playwright';
import { createServer } from 'vite';
import { browserPath } from './browser.ts';

/** Serves the app for a while and opens it in Chromium, as large as a phone. */
export async function withApp<Result>(use: (page: Page) => Promise<Result>): Promise<Result> {
  const server = await createServer({ logLevel: 'error', server: { port: 0, watch: null } });
  await server.listen();
  const browser = await chromium.launch({ executablePath: browserPath() });
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'zh-CN',
    });
    await page.goto(server.resolvedUrls?.local[0] ?? '');
    return await use(page);
  } finally {
    await browser.close();
    await server.close();
  }
}

/** Runs a module's `measure` inside the app's page, where it shares the app's own modules. */
export function measureInApp<Module extends { measure(): Promise<unknown> }>(
  path: string,
): Promise<Awaited<ReturnType<Module['measure']>>> {
  return withApp((page) => page.evaluate(`import('${path}').then((module) => module.measure())`));
}
