import { buildSettings } from '../base/build-settings.ts';
import { encodeQuery, Uri } from '../base/uri.ts';

/** The shop's own address; every route stands on it. */
export const shopOrigin = Uri.https(buildSettings.storeHost, '');

export function shopAddress(path: string, query?: Iterable<readonly [string, string]>): string {
  const text = encodeQuery(query ?? []);
  return shopOrigin.replace({ path, query: text === '' ? null : text }).toString();
}
