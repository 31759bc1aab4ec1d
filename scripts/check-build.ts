/*
 * Serves the build, then loads it in a browser over http and from local files. On each road it
 * gives the page a photo, waits for the pattern, and collects page errors, console errors and its
 * own failures into one list. A road passes when that list is empty.
 */
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { preview } from 'vite';
import { browserPath } from './browser.ts';

/** Opens the built app as a browser does and as the phone's shell does: from local files. */
const server = await preview({ preview: { port: 0 }, logLevel: 'error' });
const browser = await chromium.launch({ executablePath: browserPath() });
const addresses = {
  'over http': server.resolvedUrls?.local[0] ?? '',
  'from local files': new URL('../dist/index.html', import.meta.url).href,
};

let failed = 0;
for (const [road, address] of Object.entries(addresses)) {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  // On a phone the shell reads remote files for the page; here it is offline.
  await page.addInitScript(
    "window.VezivBridge = { get: (_url, callback) => window[callback]('ERROR offline') }",
  );
  const errors: string[] = [];
  // Listens before goto, so that errors during loading count too.
  page.on('pageerror', (error) => errors.push(error.message));
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  try {
    await page.goto(address);
    await page.setInputFiles(
      '#fileInput',
      fileURLToPath(new URL('../host/phone/album/cat.jpg', import.meta.url)),
    );
    await page.locator('#pixelCanvas').waitFor({ state: 'visible', timeout: 20_000 });
    if ((await page.textContent('#statSize')) !== '32×32 (14px)') errors.push('no pattern from a photo');
  } catch (error) {
    // A timeout is recorded like any other error, so the next road still runs.
    errors.push((error as Error).message);
  }
  if (errors.length > 0) failed++;
  console.log(errors.length === 0 ? `ok      ${road}` : `failed  ${road}\n  ${errors.join('\n  ')}`);
  await page.close();
}
await browser.close();
await server.close();
console.log(`${Object.keys(addresses).length - failed} passed, ${failed} failed`);
// The exit code is the number of failed roads, 0 for success.
process.exit(failed);
