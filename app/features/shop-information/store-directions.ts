import { buildSettings } from '../../base/build-settings.ts';
import { isJsonObject, type JsonObject, parseDecimal, textForm } from '../../base/json.ts';
import { encodeQuery, Uri } from '../../base/uri.ts';

const longestLink = 2048;

/**
 * Where directions to the shop lead, from its business information: the map link, else the place itself.
 * A map link that is not acceptable gives no directions at all, since the place may be just as wrong.
 */
export function businessDirectionsUri(business: JsonObject): Uri | undefined {
  const link = business.map_url ?? undefined;
  if (link !== undefined) {
    if (typeof link !== 'string' || link.length > longestLink) return undefined;
    if (link === '' || /[\0-\x20\x7f\\]/.test(link)) return undefined;
    const uri = Uri.parse(link);
    return uri && isStoreDirectionsHttpsUri(uri) ? uri : undefined;
  }
  if (!isJsonObject(business.location)) return undefined;
  const place = readPlace([business.location.latitude, business.location.longitude]);
  if (!place) return undefined;
  const text = place.map(decimalText).join(',');
  return Uri.parse(`geo:${text}?${encodeQuery([['q', `${text}(${textForm(business.name)})`]])}`);
}

/** True only for the two kinds of links of the map service that can show nothing but a place. */
export function isStoreDirectionsHttpsUri(uri: Uri): boolean {
  if (uri.scheme !== 'https' || uri.port !== 443) return false;
  if (uri.userInfo !== undefined || uri.fragment !== undefined) return false;
  if (uri.host === buildSettings.mapLinkHost) {
    return uri.query === undefined && /^\/[A-Za-z0-9_-]+\/?$/.test(uri.path);
  }
  const values = uri.queryValues;
  const [place = '', ...more] = values?.get('query') ?? [];
  return (
    uri.host === buildSettings.mapSearchHost &&
    uri.path === '/maps/search/' &&
    values?.size === 2 &&
    values.get('api')?.join() === '1' &&
    more.length === 0 &&
    readPlace(place.split(',')) !== undefined
  );
}

/** Latitude and longitude, when the two values are such. */
function readPlace(values: readonly unknown[]): readonly [number, number] | undefined {
  const [latitude, longitude] = values.map((value) => parseDecimal(textForm(value)));
  if (values.length !== 2 || latitude === undefined || longitude === undefined) return undefined;
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? [latitude, longitude] : undefined;
}

function decimalText(value: number): string {
  return Number.isInteger(value) ? `${value}.0` : String(value);
}
