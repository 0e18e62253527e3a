/*
 * Draws each distinct look of the stock and the categories once and checks that the result has an
 * area and no failed arithmetic in its SVG.
 */
import { expect, it } from 'vitest';
import { categories } from '../../catalog/category-tree.ts';
import { stockList } from '../../catalog/stock-list.ts';
import { draw } from './all.ts';

it('every product, model and category of the shop can be drawn', () => {
  // Looks are the keys, so a shared look keeps only the last part set for it.
  const looks = new Map(categories.map(({ look }) => [look, '']));
  for (const article of stockList(3000))
    for (const { look } of [article, ...(article.models ?? [])]) looks.set(look, article.part);
  for (const [look, part] of looks) {
    const { width, height, svg } = draw(look, part);
    expect(width * height, look).toBeGreaterThan(0);
    expect(svg, look).not.toMatch(/NaN|undefined|Infinity/);
  }
});
