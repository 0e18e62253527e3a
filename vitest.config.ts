import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './tools/chromium.ts';
import { iconSprite } from './tools/icon-sprite.ts';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'logic',
          environment: 'node',
          include: ['{app,host,sample-shop,tools}/**/*.test.ts'],
          server: { deps: { inline: ['@material/material-color-utilities'] } },
        },
      },
      {
        plugins: [react(), iconSprite()],
        test: {
          name: 'views',
          include: ['app/**/*.test.tsx'],
          globalSetup: ['host/test-server.ts'],
          browser: {
            enabled: true,
            headless: true,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
            viewport: { width: 360, height: 780 },
            screenshotFailures: false,
          },
        },
      },
    ],
  },
});
