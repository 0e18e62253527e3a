/*
 * Loads one SVG file as a module whose default export is the address of a sprite. The names are
 * picked out of the text of a TypeScript module, each becomes a symbol drawn from a file on disk,
 * and the symbols are joined into one drawing. A name without a file stops the load with an error.
 */
import { existsSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const namesFile = fileURLToPath(new URL('../app/toolkit/controls/icon-names.ts', import.meta.url));
const spriteFile = fileURLToPath(new URL('../app/toolkit/controls/icons.svg', import.meta.url));
const symbols = new URL('../node_modules/@material-symbols/svg-400/', import.meta.url);
/** In the place of drawings that are heavier than all others of their set. */
const ownSymbols = new URL('../app/toolkit/controls/own-icons/', import.meta.url);

/** A Vite plugin: `icons.svg` becomes one drawing that holds every icon of `icon-names.ts` as a symbol. */
export function iconSprite(): Plugin {
  let building = false;
  return {
    name: 'icon-sprite',
    enforce: 'pre',
    configResolved(config) {
      building = config.command === 'build';
    },
    load(id) {
      if (id.split('?')[0] !== spriteFile) return undefined;
      // The names are read as text, not imported, so Vite would not otherwise know that this
      // module depends on them.
      this.addWatchFile(namesFile);
      const source = spriteOf(namesIn(readFileSync(namesFile, 'utf8')));
      // Emitted files belong to a build; the development server gets the drawing inside the module
      // itself.
      if (!building) {
        return `export default URL.createObjectURL(new Blob([${JSON.stringify(source)}], { type: 'image/svg+xml' }))`;
      }
      const file = this.emitFile({ type: 'asset', name: 'icons.svg', source });
      return `export default import.meta.ROLLUP_FILE_URL_${file}`;
    },
  };
}

function namesIn(module: string): string[] {
  // Takes only lines of exactly two spaces, a quoted name and a comma; an entry laid out otherwise
  // is passed over silently.
  return [...module.matchAll(/^ {2}'(.+)',$/gm)].map((match) => match[1] ?? '');
}

function spriteOf(names: readonly string[]): string {
  return `<svg xmlns="http://www.w3.org/2000/svg">${names.map(symbolOf).join('')}</svg>`;
}

function symbolOf(name: string): string {
  const own = new URL(`${name}.svg`, ownSymbols);
  // An own drawing wins. Otherwise "home" is read from rounded/home.svg, while a name with a slash
  // brings its folder along.
  const file = existsSync(own)
    ? own
    : new URL(`${name.includes('/') ? name : `rounded/${name}`}.svg`, symbols);
  let drawing: string;
  try {
    drawing = readFileSync(file, 'utf8');
  } catch {
    throw new Error(`There is no icon called "${name}" (see app/toolkit/controls/icon-names.ts)`);
  }
  // Drops the outer svg element together with its viewBox, so own drawings must use the
  // coordinates given below.
  const shapes = drawing.slice(drawing.indexOf('>') + 1, drawing.lastIndexOf('</svg>'));
  return `<symbol id="${name}" viewBox="0 -960 960 960">${shapes}</symbol>`;
}
