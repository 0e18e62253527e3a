import { buildSettings } from '../base/build-settings.ts';
import { encodeQuery, Uri } from '../base/uri.ts';

/** The shop's own address; every route stands on it. */
export const shopOrigin = Uri.https(buildSettings.storeHost, '');

/** Tells routes whose answers hold photos how to deliver them. */
export const mediaDelivery = ['media_delivery', 'preserve-tone-watermark-v1'] as const;

export function shopAddress(path: string, query?: Iterable<readonly [string, string]>): string {
  const text = encodeQuery(query ?? []);
  return shopOrigin.replace({ path, query: text === '' ? null : text }).toString();
}
