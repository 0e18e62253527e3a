import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const logoFile = new URL('../app/design/branding/zelvora.svg', import.meta.url);

/**
 * A Vite plugin: the logo stands in every page with views, to be drawn from there by its name. As an image of its own
 * it would cost the first screen more than all its icons, for a browser keeps a whole document for each such image.
 */
export function logoInPage(): Plugin {
  return {
    name: 'logo-in-page',
    transformIndexHtml(html) {
      if (!html.includes('id="root"')) return undefined;
      const drawing = readFileSync(logoFile, 'utf8')
        .replace(/^<svg [^>]*viewBox="([^"]*)"[^>]*>/, '<symbol id="zelvora" viewBox="$1">')
        .replace('</svg>', '</symbol>')
        .replace('#10233f', 'currentColor');
      return html.replace(
        '<div id="root">',
        `<svg aria-hidden="true" width="0" height="0" style="position:absolute">${drawing}</svg>\n    $&`,
      );
    },
  };
}
