import { buildSettings } from '../../base/build-settings.ts';
import { ArgumentError } from '../../base/errors.ts';
import { Uri } from '../../base/uri.ts';

const trustedHosts: readonly string[] = [buildSettings.storeHost, buildSettings.secondStoreHost];

/** The address in its one written form; fails unless it leads to the shop itself. */
export function trustedFileAddress(url: string): string {
  const uri = Uri.parse(url);
  const isTrusted =
    uri?.scheme === 'https' &&
    trustedHosts.includes(uri.host) &&
    uri.userInfo === undefined &&
    uri.port === 443;
  if (!isTrusted) throw new ArgumentError('Attachment URL is outside the trusted download hosts');
  return uri.toString();
}
