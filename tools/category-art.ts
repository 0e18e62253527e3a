/**
 * Copies the shop's pictures of its older categories into the application, which then shows them without a
 * download. Run it when one of them is drawn anew: npx node tools/category-art.ts
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { categoryPicture } from '../sample-shop/catalog/catalog-pages.ts';
import { categories } from '../sample-shop/catalog/category-tree.ts';
import { categoryLayers } from '../sample-shop/media/photo-svg.ts';
import { renderPicture } from '../sample-shop/media/render.ts';

/** For the largest place, 60 points, on a sharp screen. */
const pixels = 180;
/** Categories from this id on came after the application was built. */
const firstNewId = 600;

const folder = fileURLToPath(new URL('../app/design/categories/', import.meta.url));
rmSync(`${folder}art`, { recursive: true, force: true });
mkdirSync(`${folder}art`);

const rows: string[] = [];
for (const category of categories.filter(({ id }) => id < firstNewId).sort((a, b) => a.id - b.id)) {
  const version = /-([0-9a-f]{12})\.webp$/.exec(categoryPicture(category))?.[1];
  writeFileSync(
    `${folder}art/${category.id}.webp`,
    await renderPicture(categoryLayers(category.look), pixels),
  );
  rows.push(`  [${category.id}, ['${category.slug}', '${version}']],\n`);
}
writeFileSync(
  `${folder}carried-art.ts`,
  `// Written by tools/category-art.ts together with the pictures in art/.

/** The categories whose picture the application carries: slug, and the version of the picture. */
export const carriedArt: ReadonlyMap<number, readonly [slug: string, version: string]> = new Map([
${rows.join('')}]);
`,
);
console.log(`${rows.length} pictures`);
