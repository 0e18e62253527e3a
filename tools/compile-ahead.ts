import type { Plugin } from 'vite';

/**
 * A Vite plugin: has the browser compile the scripts of the start whole while they arrive, beside the page, for the
 * start runs most of what is in them. Otherwise the page stops at the first call of every function to compile it.
 */
export function compileAhead(): Plugin {
  return {
    name: 'compile-ahead',
    // Until they have run there is nothing to see, and an empty frame would only hold them up.
    transformIndexHtml: {
      order: 'post',
      handler: (html) => html.replace('<script type="module"', '$& blocking="render"'),
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk');
        const start = new Set(
          chunks.filter(({ isEntry }) => isEntry).flatMap((entry) => [entry.fileName, ...entry.imports]),
        );
        for (const chunk of chunks) {
          // Browsers look for this in the first line only.
          if (start.has(chunk.fileName)) chunk.code = `//# allFunctionsCalledOnLoad\n${chunk.code}`;
        }
      },
    },
  };
}
