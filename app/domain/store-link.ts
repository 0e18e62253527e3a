import { buildSettings } from '../base/build-settings.ts';
import { encodePath, Uri } from '../base/uri.ts';

/** What a link shows. The shop's own link answers use the same words. */
export type StoreLinkKind =
  | 'home'
  | 'shop'
  | 'product'
  | 'category'
  | 'cart'
  | 'checkout'
  | 'account'
  | 'orders'
  | 'profile'
  | 'addresses'
  | 'contact'
  | 'about'
  | 'productId'
  | 'productCode'
  | 'favorites'
  | 'settings'
  | 'login'
  | 'compare'
  | 'pcbRequest'
  | 'importRequest'
  | 'support';

const longestLink = 2048;
const longestSearch = 96;
const trackingKeys = [
  'utm_source',
  'utm_medium',
  'utm_campaign',
  'utm_term',
  'utm_content',
  'gclid',
  'fbclid',
];
const privateKinds: readonly StoreLinkKind[] = [
  'checkout',
  'orders',
  'profile',
  'addresses',
  'pcbRequest',
  'importRequest',
  'support',
];
const pages: ReadonlyMap<string, StoreLinkKind> = new Map([
  ['/shop', 'shop'],
  ['/cart', 'cart'],
  ['/checkout', 'checkout'],
  ['/my-account', 'account'],
  ['/my-account/orders', 'orders'],
  ['/my-account/edit-account', 'profile'],
  ['/my-account/edit-address', 'addresses'],
  ['/my-account/edit-address/billing', 'addresses'],
  ['/my-account/edit-address/shipping', 'addresses'],
  ['/our-contacts', 'contact'],
  ['/about-us', 'about'],
]);

/** Validated deep link into the shop. Nothing acts on the text of a link itself. */
export class StoreLink {
  readonly kind: StoreLinkKind;
  /** The link in its one canonical form, without search text. */
  readonly uri: Uri;
  /** Trimmed search text, empty when the link carries none. */
  readonly query: string;
  /** Only for the kind "productCode". */
  readonly code: string | undefined;
  /** Only for the kind "productId". */
  readonly productId: number | undefined;
  /** The address that an "addresses" link is about. */
  readonly section: 'billing' | 'shipping';

  constructor(parts: {
    kind: StoreLinkKind;
    uri: Uri;
    query?: string;
    code?: string;
    productId?: number;
    section?: 'billing' | 'shipping';
  }) {
    this.kind = parts.kind;
    this.uri = parts.uri;
    this.query = parts.query ?? '';
    this.code = parts.code;
    this.productId = parts.productId;
    this.section = parts.section ?? 'billing';
  }

  /** Reads a link to the shop's site or one of the application's own; nothing for every other text. */
  static parse(text: string): StoreLink | undefined {
    if (text.length > longestLink || /[\0-\x20\\]|\/\.\.?\//.test(text)) return undefined;
    const uri = Uri.parse(text);
    if (!uri || uri.userInfo !== undefined || uri.fragment !== undefined) return undefined;
    return uri.scheme === 'zelvora' ? readOwnLink(uri) : readWebLink(uri);
  }

  /** True when both texts lead to the same page of the shop, however they are written. */
  static samePage(a: string, b: string): boolean {
    const first = StoreLink.parse(a);
    const second = StoreLink.parse(b);
    return (
      first !== undefined &&
      second !== undefined &&
      first.kind === second.kind &&
      first.uri.path === second.uri.path &&
      first.query === second.query
    );
  }

  /** True for what only the signed-in shopper may see. */
  get private(): boolean {
    return privateKinds.includes(this.kind);
  }
}

function readOwnLink(uri: Uri): StoreLink | undefined {
  const [code, ...more] = uri.pathSegments ?? [];
  if (uri.host !== 'product' || uri.writtenPort !== undefined || uri.query !== undefined) return undefined;
  if (code === undefined || more.length > 0 || !/^[A-Za-z0-9._-]{1,64}$/.test(code)) return undefined;
  return new StoreLink({ kind: 'productCode', uri, code });
}

function readWebLink(uri: Uri): StoreLink | undefined {
  const secure = uri.scheme === 'https';
  if (!secure && uri.scheme !== 'http') return undefined;
  if (uri.host !== buildSettings.storeHost || uri.port !== (secure ? 443 : 80)) return undefined;
  // An escape that hides a slash, a backslash, an end mark or a dot is never written by the shop.
  if (/%(?:2f|5c|00|2e)/i.test(uri.path) || uri.path.includes('//')) return undefined;
  const segments = uri.pathSegments?.filter((segment) => segment !== '');
  if (!segments || segments.some((segment) => segment === '.' || segment === '..' || segment.includes('%'))) {
    return undefined;
  }
  const path = `/${segments.join('/')}`;
  const query = readSearch(uri, path);
  if (query === undefined) return undefined;
  const kind = path === '/' ? (query ? 'shop' : 'home') : (pages.get(path) ?? slugKind(segments));
  if (!kind) return undefined;
  return new StoreLink({
    kind,
    uri: Uri.https(buildSettings.storeHost, path === '/' ? path : `${encodePath(path)}/`),
    query,
    section: path.endsWith('/shipping') ? 'shipping' : 'billing',
  });
}

/** The search text, empty when there is none; nothing when the query says what the page does not know. */
function readSearch(uri: Uri, path: string): string | undefined {
  const values = uri.queryValues;
  if (!values || [...values.values()].some((all) => all.length > 1)) return undefined;
  const keys = [...values.keys()].filter((key) => !trackingKeys.includes(key));
  if (keys.length === 0) return '';
  if (path !== '/' && path !== '/shop') return undefined;
  if (keys.some((key) => key !== 's' && key !== 'post_type')) return undefined;
  if ((values.get('post_type')?.[0] ?? 'product') !== 'product') return undefined;
  const search = (values.get('s')?.[0] ?? '').trim();
  return search !== '' && search.length <= longestSearch ? search : undefined;
}

function slugKind(segments: readonly string[]): StoreLinkKind | undefined {
  if (segments[0] === 'product' && segments.length === 2) return 'product';
  return segments[0] === 'product-category' && segments.length >= 2 && segments.length <= 8
    ? 'category'
    : undefined;
}
