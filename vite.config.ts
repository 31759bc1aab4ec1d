import { readFileSync } from 'node:fs';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { surroundings } from './host/plugin.ts';
import { browserPath } from './scripts/browser.ts';

/** Replaces `<!-- include path -->` in a page by that file, and reloads the page when such a file changes. */
function htmlIncludes(): Plugin {
  const include = (html: string): string =>
    html.replace(/<!-- include (\S+) -->/g, (_, path: string) => include(readFileSync(path, 'utf8')));
  return {
    name: 'html-includes',
    transformIndexHtml: { order: 'pre', handler: include },
    handleHotUpdate({ file, server }) {
      if (file.endsWith('.html')) server.ws.send({ type: 'full-reload', path: '*' });
    },
  };
}

/** The phone's shell opens the built pages from local files, where browsers refuse module scripts and `crossorigin`. */
function classicScripts(): Plugin {
  return {
    name: 'classic-scripts',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html) =>
        html
          .replace(/<script type="module" crossorigin/g, '<script defer')
          .replace(/<link rel="stylesheet" crossorigin/g, '<link rel="stylesheet"'),
    },
  };
}

export default defineConfig({
  base: './',
  plugins: [htmlIncludes(), classicScripts(), surroundings()],
  // Tests open the whole app: a package that they came upon only then would reload every page.
  optimizeDeps: { entries: ['*.html'] },
  build: {
    cssCodeSplit: false, // else a classic script would bring the styles, too late for the first picture
    rolldownOptions: { output: { format: 'iife' } },
  },
  test: {
    // Charts are read and pages loaded for real, also on machines with little to spare.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    slowTestThreshold: 10_000,
    onConsoleLog: (text) => !text.includes('Lit is in dev mode'),
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{app,host,lane,m0,training}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          pool: 'forks',
          isolate: false, // a process for each file takes as long as the tests
          restoreMocks: true,
          unstubGlobals: true,
          execArgv: ['--import', 'tsx'],
          experimental: { viteModuleRunner: false, nodeLoader: false },
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['{app,host}/**/*.browser.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: browserPath() },
              contextOptions: { hasTouch: true, locale: 'zh-CN', timezoneId: 'Asia/Shanghai' },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
    ],
  },
});
