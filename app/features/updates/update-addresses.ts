import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';

const longest = 2048;

/** Whether updates may come from this address: only the shop itself hands them out. */
export function trustedUpdateUri(address: string): boolean {
  const uri = Uri.parse(address);
  return uri !== undefined && isShop(uri) && uri.fragment === undefined;
}

export function isShop(uri: Uri): boolean {
  return (
    uri.scheme === 'https' &&
    uri.host === buildSettings.storeHost &&
    uri.port === 443 &&
    uri.userInfo === undefined
  );
}

/** Whether a release may be announced at this address. */
export function trustedManifestUri(address: string): boolean {
  const uri = Uri.parse(address);
  if (!uri || !trustedUpdateUri(address) || uri.query !== undefined) return false;
  const { path } = uri;
  return (
    address.length <= longest &&
    !address.includes('%') &&
    !path.includes('..') &&
    /^\/[A-Za-z0-9_./-]+$/.test(path) &&
    (path === '/app-api/release/manifest' || (path.startsWith('/apps/zelvora/') && path.endsWith('.json')))
  );
}

/** The address in a text of the shop's, when a release may be announced there. */
export function parseTrustedManifestUri(text: string | undefined): string | undefined {
  if (text === undefined || text.length > longest || text.includes('..') || text.includes('/./'))
    return undefined;
  if (/[%\\\x00-\x20\x7f]/.test(text)) return undefined;
  const address = Uri.parse(text)?.toString();
  return address !== undefined && trustedManifestUri(text) ? address : undefined;
}
