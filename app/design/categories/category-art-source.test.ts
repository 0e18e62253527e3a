/*
 * Checks which picture a category gets: the application's own, the shop's, or neither. The first
 * test puts single cases to `categoryArtSource`. The second goes through the sample shop's
 * categories and holds the carried files against what that shop would show, so art that has fallen
 * behind fails here.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { categoryPicture } from '../../../sample-shop/catalog/catalog-pages.ts';
import { categories } from '../../../sample-shop/catalog/category-tree.ts';
import { categoryLayers } from '../../../sample-shop/media/photo-svg.ts';
import { renderPicture } from '../../../sample-shop/media/render.ts';
import { Category } from '../../domain/category.ts';
import { carriedArt } from './carried-art.ts';
import { categoryArtSource } from './category-art-source.ts';

const media = 'https://media.zelvora.example/2024/05/';
const boards = { id: 186, slug: 'arduino-boards' };
/**
 * Counts as the same picture only because both the id and the last part of the name agree with the
 * entry in `carriedArt`.
 */
const same = `${media}zelvora-category-186-f0ed1510e688.webp`;

test.each<[string, object, { isCarried: boolean; url: string | undefined }]>([
  ['the picture that the application carries', { image: { src: same } }, { isCarried: true, url: undefined }],
  ['a newer one', { image: { src: `${media}new.webp` } }, { isCarried: true, url: `${media}new.webp` }],
  ['none', {}, { isCarried: true, url: undefined }],
  ['another slug', { slug: 'uno', image: { src: same } }, { isCarried: false, url: same }],
  ['an unknown category', { id: 9, image: { src: same } }, { isCarried: false, url: same }],
  [
    'one from elsewhere',
    { id: 9, image: { src: 'https://elsewhere.example/2024/05/a.webp' } },
    { isCarried: false, url: undefined },
  ],
])('a category with %s', (_, json, expected) => {
  // A case names only what differs from `boards`, so `{}` is that category without an image.
  expect(categoryArtSource(new Category({ ...boards, ...json }))).toEqual(expected);
});

test('the application carries what the shop shows (else run tools/category-art.ts)', async () => {
  const art = join(import.meta.dirname, 'art');
  const known = categories.filter(({ id }) => carriedArt.has(id));
  // A carried id that the shop no longer has would drop out of `known` unnoticed, and the loops
  // below would skip it.
  expect(known).toHaveLength(carriedArt.size);
  for (const category of known) {
    const image = { src: media + categoryPicture(category) };
    const source = categoryArtSource(new Category({ id: category.id, slug: category.slug, image }));
    // The id stands on both sides so that a mismatch shows which category it concerns.
    expect([category.id, source]).toEqual([category.id, { isCarried: true, url: undefined }]);
    expect(existsSync(join(art, `${category.id}.webp`))).toBe(true);
  }
  for (const { id, look } of known.filter((_, at) => at % 12 === 0)) {
    // Both pictures become raw bytes, four to a pixel since alpha is ensured, so the same position
    // means the same channel in both.
    const [carried, shown] = await Promise.all(
      [join(art, `${id}.webp`), await renderPicture(categoryLayers(look), 180)].map((picture) =>
        sharp(picture).ensureAlpha().raw().toBuffer(),
      ),
    );
    // The mean difference per byte must stay below 3 of 255. For 180 by 180 pixels that is 129,600
    // bytes, so a sum below 388,800. Exact equality would fail on the slight losses of
    // compression.
    const difference = carried?.reduce((sum, value, at) => sum + Math.abs(value - (shown?.[at] ?? 0)), 0);
    expect((difference ?? 0) / (carried?.length ?? 1), `category ${id}`).toBeLessThan(3);
  }
});
