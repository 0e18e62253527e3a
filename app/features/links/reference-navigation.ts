import { buildSettings } from '../../base/build-settings.ts';
import type { Uri } from '../../base/uri.ts';

const ownHosts: readonly string[] = [buildSettings.storeHost, buildSettings.secondStoreHost];
const personalPages: ReadonlySet<string> = new Set([
  'checkout',
  'app-checkout',
  'cart',
  'account',
  'my-account',
  'login',
  'signin',
  'sign-in',
  'wp-admin',
  'wp-login.php',
]);

/**
 * Allow-list for a public document of another site: it may lead to addresses of its own host, but to nobody's account
 * there.
 */
export class ReferenceNavigation {
  readonly origin: Uri;

  constructor(origin: Uri) {
    this.origin = origin;
  }

  static publicDocument(uri: Uri | undefined): boolean {
    if (uri?.scheme !== 'https' || uri.port !== 443 || uri.userInfo) return false;
    const { host, pathSegments } = uri;
    const isNamed = host.includes('.') && !/\.$|\.local$|\.localhost$|^[0-9.]+$|:/.test(host);
    const isPersonal = pathSegments?.some((segment) => personalPages.has(segment.toLowerCase())) ?? true;
    return isNamed && !isPersonal && !ReferenceNavigation.firstParty(uri);
  }

  /** The address belongs to one of the shop's own hosts. */
  static firstParty({ host }: Uri): boolean {
    const name = host.replace(/\.$/, '');
    return ownHosts.some((own) => name === own || name.endsWith(`.${own}`));
  }

  get supported(): boolean {
    return ReferenceNavigation.publicDocument(this.origin);
  }

  allows(uri: Uri): boolean {
    return this.supported && ReferenceNavigation.publicDocument(uri) && uri.host === this.origin.host;
  }
}
