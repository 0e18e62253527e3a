/*
 * Answers whether an installed application version is current, outdated or no longer served. The
 * versions to compare with come from a stored setting that `setSupportedVersions` writes, or from
 * the newest release while there is no setting.
 */
import { objectMap } from '../../app/base/json.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import type { ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

const setting = 'client.releases';
const highest = 2_100_000_000;

/** Sets the newest and the oldest application version that is served; without versions the shop answers "unknown". */
export function setSupportedVersions(
  shop: Shop,
  versions: { latest: number; minimum?: number } | undefined,
): void {
  // The empty object is stored on purpose: it is not nullish, so `clientSupport` does not fall
  // back to the newest release and finds no `latest`.
  shop.settings.set(setting, versions ? { latest: versions.latest, minimum: versions.minimum ?? null } : {});
}

/** Whether an installed version is still served. As long as nothing was set, every one is. */
export function clientSupport(shop: Shop, request: ShopRequest): Answer {
  const distribution = request.query.get('distribution') ?? '';
  // A missing parameter becomes 0 and other text NaN; the checks below refuse both.
  const installed = Number(request.query.get('version_code'));
  if (
    !/^[a-z]{1,16}$/.test(distribution) ||
    !Number.isSafeInteger(installed) ||
    installed < 1 ||
    installed > highest
  )
    return refusal(400, 'invalid_installation');
  const { latest, minimum } = objectMap(shop.settings.get(setting) ?? { latest: shop.releases.newest });
  const known = typeof latest === 'number';
  const least = typeof minimum === 'number' ? minimum : null;
  // The minimum is judged before the newest version. With minimum 5 and latest 9, version 4 is
  // unsupported, 7 can be updated, and 9 or higher is supported.
  const status = !known
    ? 'unknown'
    : least !== null && least > installed
      ? 'unsupported_version'
      : latest > installed
        ? 'update_available'
        : 'supported';
  const support = {
    schema: 1,
    distribution,
    installed_version_code: installed,
    latest_version_code: known ? latest : null,
    minimum_supported_version_code: known ? least : null,
    status,
    update_source: known ? 'direct' : null,
  };
  return jsonAnswer({ client_support: support }, 200, { 'cache-control': 'no-store' });
}
