/**
 * Draws many products of the sample shop on one picture, to look at:
 * npx node tools/contact-sheet.ts OUT.png [--from 0] [--count 40] [--slot 1] [--look pcb]
 */
import { parseArgs } from 'node:util';
import sharp from 'sharp';
import { stockList } from '../sample-shop/catalog/stock-list.ts';
import { photoLayers } from '../sample-shop/media/photo-svg.ts';
import { renderPicture } from '../sample-shop/media/render.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    from: { type: 'string', default: '0' },
    count: { type: 'string', default: '40' },
    slot: { type: 'string', default: '1' },
    look: { type: 'string', default: '' },
  },
});
const slot = values.slot === '2' ? 2 : values.slot === '3' ? 3 : 1;
const first = Number(values.from);
/**
 * The look filters before the slice, so --from and --count go by places among the matching
 * articles.
 */
const articles = stockList(2000)
  .filter((article) => article.look.startsWith(values.look))
  .slice(first, first + Number(values.count));
const columns = 8;
const side = 240;
/**
 * Promise.all keeps the order of the articles, so each picture lands in its own place: place 10
 * goes to left 480, top 240.
 */
const tiles = await Promise.all(
  articles.map(async ({ look, part }, place) => ({
    input: await renderPicture(photoLayers(look, part, slot), side),
    left: (place % columns) * side,
    top: Math.floor(place / columns) * side,
  })),
);
/**
 * A row that is only begun still needs its full height: 40 articles give 1200 pixels, 41 give
 * 1440.
 */
const height = Math.ceil(articles.length / columns) * side;
await sharp({ create: { width: columns * side, height, channels: 3, background: '#fff' } })
  .composite(tiles)
  .png()
  .toFile(positionals[0] ?? 'contact-sheet.png');
// These numbers are places in the filtered list, fit for --from with the same --look.
console.log(articles.map(({ part }, place) => `${first + place} ${part}`).join(', '));
