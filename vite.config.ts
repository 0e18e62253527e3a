import { defineConfig } from 'vite';
import { iconSprite } from './tools/icon-sprite.ts';
import { preactForReact } from './tools/preact.ts';

export default defineConfig({
  plugins: [preactForReact(), iconSprite()],
  build: {
    target: 'chrome111',
    modulePreload: { polyfill: false },
    rolldownOptions: { input: ['index.html', 'catalog-refresh.html'] },
  },
});
