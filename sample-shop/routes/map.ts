/*
 * Offers the settings of the address map and serves its tiles as WebP pictures. The tile address
 * in the settings leads back to the route below, which checks the numbers, gets the tile through
 * shop.pictures and lets it be cached for a week.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { refusal } from '../http/answer.ts';
import { fileAnswer } from '../http/file-answer.ts';
import { drawTile, isTile } from '../media/map-tile.ts';
import type { Shop } from '../shop.ts';

/** The map on which shoppers set the point of an address: a small town, drawn by the shop itself. */
export function mapRoutes(shop: Shop): void {
  shop.offer(() => ({
    members: {
      address_map: {
        enabled: true,
        tile_url: `https://${buildSettings.storeHost}/map/{z}/{x}/{y}.webp`,
        attribution_text: 'نقشهٔ نمونهٔ زلورا',
        attribution_url: `https://${buildSettings.mapSearchHost}/about/`,
        initial_lat: 35.7,
        initial_lon: 51.4,
        min_zoom: 11,
        max_zoom: 19,
        initial_zoom: 15,
      },
    },
  }));

  shop.router.add('GET', '/map/:z/:x/:file', async (request) => {
    const { z, x, file = '' } = request.params;
    // "12.webp" gives row 12; a name of another form gives NaN, which isTile has to turn down
    // before it becomes part of a picture's name.
    const [zoom, column, row] = [Number(z), Number(x), Number(/^([0-9]+)\.webp$/.exec(file)?.[1])] as const;
    if (!isTile(zoom, column, row)) return refusal(404, 'tile_not_found');
    const tile = await shop.pictures.get(`map-${zoom}-${column}-${row}.webp`, () =>
      drawTile(zoom, column, row),
    );
    return fileAnswer(request, tile, 'image/webp', { 'cache-control': 'public, max-age=604800' });
  });
}
