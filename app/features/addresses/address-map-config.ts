/*
 * Turns the shop's JSON into map settings that are checked as a whole, or into undefined.
 * `fromJson` first reads the values, then refuses on the first check that fails, and last fits the
 * opening zoom into the map's range. The constructor is private, so code elsewhere gets its
 * instances through those checks. Tile template and attribution link pass the same address test,
 * the template after sample numbers have taken the place of its placeholders.
 */
import { isJsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import { AddressLocation, decimalOf } from './address-location.ts';

const longestTemplate = 2048;
const longestAttribution = 200;

/** Configuration of the shop's map: tile server, attribution, and the first view. */
export class AddressMapConfig {
  /** An address with "{z}", "{x}" and "{y}" for the tile's place. */
  readonly tileUrl: string;
  readonly attributionText: string;
  readonly attributionUrl: Uri;
  readonly initial: AddressLocation;
  /**
   * Lies from `minZoom` to `maxZoom`, both included.
   */
  readonly initialZoom: number;
  readonly minZoom: number;
  readonly maxZoom: number;

  private constructor(parts: {
    tileUrl: string;
    attributionText: string;
    attributionUrl: Uri;
    initial: AddressLocation;
    initialZoom: number;
    minZoom: number;
    maxZoom: number;
  }) {
    this.tileUrl = parts.tileUrl;
    this.attributionText = parts.attributionText;
    this.attributionUrl = parts.attributionUrl;
    this.initial = parts.initial;
    this.initialZoom = parts.initialZoom;
    this.minZoom = parts.minZoom;
    this.maxZoom = parts.maxZoom;
  }

  /** The map that a value from the shop describes; nothing when any part of it is wrong. */
  static fromJson(value: unknown): AddressMapConfig | undefined {
    // Only the boolean true turns the map on; the text "true" doesn't.
    if (!isJsonObject(value) || value.enabled !== true) return undefined;
    const tileUrl = textForm(value.tile_url);
    const attributionUrl = publicAddress(textForm(value.attribution_url));
    const attributionText = textForm(value.attribution_text).trim();
    const initial = AddressLocation.fromJson({
      lat: value.initial_lat ?? null,
      lon: value.initial_lon ?? null,
    });
    // A zoom that `decimalOf` can't read falls back to its default just like a missing one.
    const minZoom = decimalOf(value.min_zoom) ?? 3;
    const maxZoom = decimalOf(value.max_zoom) ?? 19;
    const wishedZoom = decimalOf(value.initial_zoom) ?? 12;
    if (!isTileTemplate(tileUrl) || !attributionUrl) return undefined;
    if (attributionText === '' || attributionText.length > longestAttribution) return undefined;
    // Nearer to the poles this kind of map has no tiles.
    if (!initial || Math.abs(initial.lat) > 85) return undefined;
    // Must come before the clamping below, which gives a sensible result only when the minimum is
    // under the maximum.
    if (minZoom < 0 || maxZoom > 20 || minZoom >= maxZoom) return undefined;
    // With a range of 3 to 18, a wish of 25 becomes 18 and a wish of 1 becomes 3.
    const initialZoom = Math.min(maxZoom, Math.max(minZoom, wishedZoom));
    return new AddressMapConfig({
      tileUrl,
      attributionText,
      attributionUrl,
      initial,
      initialZoom,
      minZoom,
      maxZoom,
    });
  }
}

function isTileTemplate(template: string): boolean {
  if (template.length > longestTemplate) return false;
  if (!['{z}', '{x}', '{y}'].every((place) => template.includes(place))) return false;
  // "/{z}/{x}/{y}.png" becomes "/12/1/1.png". A brace that is left, as from "{s}", marks a
  // placeholder that nobody would fill.
  const sample = template.replaceAll('{z}', '12').replaceAll('{x}', '1').replaceAll('{y}', '1');
  return !/[{}]/.test(sample) && publicAddress(sample) !== undefined;
}

function publicAddress(text: string): Uri | undefined {
  const uri = Uri.parse(text);
  // When parsing gives undefined, the first comparison is already false, so the later lines never
  // touch a missing `uri`.
  const isPublic =
    uri?.scheme === 'https' &&
    uri.host !== '' &&
    uri.port === 443 &&
    uri.userInfo === undefined &&
    uri.fragment === undefined;
  return isPublic ? uri : undefined;
}
