import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './tools/chromium.ts';
import { iconSprite } from './tools/icon-sprite.ts';
import { preactForReact } from './tools/preact.ts';

export default defineConfig({
  test: {
    // A test that ends takes the host away from calls that nobody waits for any more.
    onUnhandledError: ({ message }) => message !== 'The host is gone',
    projects: [
      {
        test: {
          name: 'logic',
          environment: 'node',
          testTimeout: 90_000,
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000, interval: 5 } },
          restoreMocks: true, // also where a test has failed, and is tried again
          include: ['{app,host,sample-shop,tools}/**/*.test.ts'],
          // In the application it comes with the whole hub.
          setupFiles: ['app/base/html-text.ts'],
          server: { deps: { inline: ['@material/material-color-utilities'] } },
        },
      },
      {
        plugins: [preactForReact(), iconSprite()],
        optimizeDeps: { include: ['preact/test-utils'] },
        test: {
          name: 'views',
          include: ['app/**/*.test.tsx'],
          globalSetup: ['host/test-server.testing.ts'],
          setupFiles: ['app/toolkit/act.testing.ts', 'app/toolkit/gestures/rest-mouse.testing.ts'],
          testTimeout: 180_000, // a busy machine needs ten times as long
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000 } },
          restoreMocks: true,
          unstubGlobals: true,
          browser: {
            enabled: true,
            headless: true,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
            viewport: { width: 360, height: 780 },
            screenshotFailures: false,
            commands: { restMouse: ({ page }) => page.mouse.move(-1, -1) },
          },
        },
      },
    ],
  },
});
