import { readdirSync } from 'node:fs';
import { relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const app = fileURLToPath(new URL('../app/', import.meta.url));

/**
 * A Vite plugin: a class is called by its name in the style sheet and the number of that sheet. The long random part
 * that it would have otherwise can't be packed, and the start carries hundreds of them.
 */
export function shortClassNames(): Plugin {
  const sheets = readdirSync(app, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.module.css'))
    .map((file) => file.replaceAll(sep, '/'))
    .sort();
  /** One that has come since takes the next number. */
  const numberOf = (sheet: string) => {
    const number = sheets.indexOf(sheet);
    return number < 0 ? sheets.push(sheet) - 1 : number;
  };
  return {
    name: 'short-class-names',
    config: () => ({
      css: {
        modules: {
          generateScopedName: (name, file) =>
            `${name}_${numberOf(relative(app, file).replaceAll(sep, '/')).toString(36)}`,
        },
      },
    }),
  };
}
