import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { iconSprite } from './tools/icon-sprite.ts';

export default defineConfig({
  plugins: [react(), iconSprite()],
  build: {
    target: 'chrome111',
    modulePreload: { polyfill: false },
    // The application itself comes in one piece, behind the first frame.
    chunkSizeWarningLimit: 800,
    rolldownOptions: { input: ['index.html', 'catalog-refresh.html'] },
  },
});
