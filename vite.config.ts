import { defineConfig } from 'vite';
import { compileAhead } from './tools/compile-ahead.ts';
import { iconSprite } from './tools/icon-sprite.ts';
import { logoInPage } from './tools/logo-in-page.ts';
import { preactForReact } from './tools/preact.ts';
import { shortClassNames } from './tools/short-class-names.ts';

export default defineConfig({
  plugins: [preactForReact(), iconSprite(), logoInPage(), shortClassNames(), compileAhead()],
  // The host serves it under a place that nobody else knows.
  base: './',
  build: {
    target: 'chrome111',
    // Windows of other browsers need names of their own for some styles.
    cssTarget: ['chrome111', 'firefox128', 'safari17'],
    modulePreload: {
      polyfill: false,
      // Scripts come from the phone itself, which is asked soon enough when they are imported. Naming them all
      // beforehand costs the start more; only styles have to be there before their view.
      resolveDependencies: (_, files, { hostType }) =>
        hostType === 'html' ? files : files.filter((file) => file.endsWith('.css')),
    },
    rolldownOptions: { input: ['index.html', 'catalog-refresh.html', 'background-messages.html'] },
  },
});
