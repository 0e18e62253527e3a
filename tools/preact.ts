import type { Plugin } from 'vite';

/**
 * A Vite plugin: the views are written for React and drawn by preact, which knows the same functions. With React the
 * JavaScript of the first screen would weigh half as much again, and the first tile come a good deal later.
 */
export function preactForReact(): Plugin {
  return {
    name: 'preact-for-react',
    config: () => ({
      resolve: {
        alias: [
          { find: /^react-dom\/client$/, replacement: 'preact/compat/client' },
          { find: /^react(-dom)?$/, replacement: 'preact/compat' },
          { find: /^react\/jsx-(dev-)?runtime$/, replacement: 'preact/jsx-runtime' },
        ],
      },
      // Known to the development server from the start, which would otherwise load the page a second time.
      optimizeDeps: {
        include: ['preact', 'preact/compat', 'preact/compat/client', 'preact/jsx-runtime'],
      },
    }),
  };
}
