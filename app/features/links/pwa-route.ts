/*
 * Turns an address of the web application into a route: the page it shows, a normalized path, and
 * the fragment and catalog query where they apply. A full link is first checked for host, scheme
 * and port, then cut down to its path and handed to parse. There the raw text is checked before
 * the pages of the web application are tried, and after them those shared with the shop's own
 * site. The path is written anew from what was understood, so different spellings of one page end
 * in the same location.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { encodePath, encodeQuery, Uri } from '../../base/uri.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { StoreLink, type StoreLinkKind } from '../../domain/store-link.ts';

type Fragment = 'models' | 'gallery' | 'categories' | 'filters' | 'cart-status';

/**
 * What the readers below hand to the constructor; a field they leave out becomes undefined in the
 * route.
 */
interface Parts {
  readonly link: StoreLink;
  readonly path: string;
  readonly fragment?: Fragment;
  readonly catalogQuery?: CatalogQuery;
}

const pcbPath = encodePath('/سفارش-چاپ-برد-pcb/');
const supportPath = encodePath('/پورتال-پشتیبانی/');
const importPath = '/import-of-electronic-products/';

/** Pages that only the web application has, by their decoded path. */
const ownPages: ReadonlyMap<string, readonly [StoreLinkKind, string]> = new Map([
  ['/wishlist/', ['favorites', '/favorites/']],
  ['/login/', ['login', '/login/']],
  ['/ورود-ثبت-نام/', ['login', '/login/']],
  ['/compare/', ['compare', '/compare/']],
  ['/سفارش-چاپ-برد-pcb/', ['pcbRequest', pcbPath]],
  [importPath, ['importRequest', importPath]],
  ['/واردات-محصولات-الکترونیک/', ['importRequest', importPath]],
  ['/پورتال-پشتیبانی/', ['support', supportPath]],
]);

/**
 * The names a catalog address may use for sorting. A name that isn't here makes readCatalogPage
 * give up instead of falling back to a default.
 */
const catalogSorts: ReadonlyMap<string, Pick<CatalogQuery, 'orderBy' | 'order'>> = new Map([
  ['recommended', { orderBy: 'auto', order: 'desc' }],
  ['popular', { orderBy: 'popularity', order: 'desc' }],
  ['newest', { orderBy: 'date', order: 'desc' }],
  ['name', { orderBy: 'title', order: 'asc' }],
  ['price-low', { orderBy: 'price', order: 'asc' }],
  ['price-high', { orderBy: 'price', order: 'desc' }],
]);

/**
 * The fragments that each kind of page understands. A kind without an entry keeps none.
 */
const fragments: Partial<Record<StoreLinkKind, readonly Fragment[]>> = {
  cart: ['cart-status'],
  product: ['models', 'gallery'],
  productId: ['models', 'gallery'],
  home: ['categories', 'filters'],
  category: ['categories', 'filters'],
  shop: ['categories', 'filters'],
};

/**
 * Counted on the raw text, with query and fragment.
 */
const longestPath = 2048;
/**
 * Counted after trimming, for searches in the catalog and inside a category.
 */
const longestSearch = 96;

/** A place of the shop's web application: what it shows, and the path that names it there. */
export class PwaRoute {
  /** Names of the pages whose addresses are Persian. */
  static readonly pcbPath = pcbPath;
  static readonly supportPath = supportPath;
  static readonly importPath = importPath;

  readonly link: StoreLink;
  /** With its query, without the fragment. */
  readonly path: string;
  /** The part of the page to open at. */
  readonly fragment: Fragment | undefined;
  /** Only for the catalog page, whose address says how to sort and filter. */
  readonly catalogQuery: CatalogQuery | undefined;

  /**
   * Private, so that a route can only come from parse and its checks.
   */
  private constructor(parts: Parts) {
    this.link = parts.link;
    this.path = parts.path;
    this.fragment = parts.fragment;
    this.catalogQuery = parts.catalogQuery;
  }

  get location(): string {
    return this.fragment === undefined ? this.path : `${this.path}#${this.fragment}`;
  }

  /** Reads a path with its query and fragment; nothing for a path that the web application does not have. */
  static parse(path: string): PwaRoute | undefined {
    // A second slash at the start would make the next part a host instead of a path.
    if (!/^\/(?!\/)/.test(path) || path.length > longestPath) return undefined;
    // Dot segments are refused on the raw text, before any parser could resolve them.
    if (/[\0-\x20\\]|\/\.\.?\//.test(path)) return undefined;
    const uri = Uri.parse(path);
    // An escaped slash, backslash, zero character or dot would change the segments once decoded,
    // so /product/a%2fb is no page.
    if (!uri || uri.path.includes('//') || /%(?:2f|5c|00|2e)/i.test(uri.path)) return undefined;
    if (!uri.pathSegments || !uri.queryValues) return undefined;
    const parts = readOwnPage(uri, uri.pathSegments, uri.queryValues) ?? readShopPage(uri, uri.queryValues);
    return parts && new PwaRoute(parts);
  }

  /** Reads a full link to the web application. */
  static fromAppLink(text: string): PwaRoute | undefined {
    const uri = Uri.parse(text);
    if (uri?.host !== buildSettings.webAppHost || uri.userInfo !== undefined) return undefined;
    const isPlain = uri.scheme === 'http' && uri.port === 80;
    if (!isPlain && !(uri.scheme === 'https' && uri.port === 443)) return undefined;
    // The rest is cut from the raw text, not taken from the parsed address, so parse still sees
    // and refuses /a/../cart. Without a path, as in a host followed by ?s=led, a slash is put in
    // front.
    const rest = /^[^:]+:\/\/[^/?#]*([\s\S]*)$/.exec(text)?.[1] ?? '';
    return PwaRoute.parse(rest.startsWith('/') ? rest : `/${rest}`);
  }

  /** The path with the search as its only query. */
  static searchPath(path: string, search: string): string {
    const text = search.trim();
    // A query already in the path is dropped, so the search never follows a second question mark.
    return text === '' ? path : `${path.replace(/\?.*$/, '')}?${encodeQuery([['s', text]])}`;
  }

  static shopPath(search: string): string {
    return PwaRoute.searchPath('/shop/', search);
  }
}

type QueryValues = ReadonlyMap<string, readonly string[]>;

/** A page that the shop's own site does not have. */
function readOwnPage(uri: Uri, segments: readonly string[], values: QueryValues): Parts | undefined {
  // Empty segments are left out, so /wishlist and /wishlist/ give the same key.
  const page = `/${segments.filter((segment) => segment !== '').join('/')}/`;
  if (page === '/catalog/') return readCatalogPage(uri, values);
  const isRegistration =
    page === '/my-account/' &&
    values.size === 1 &&
    values.get('action')?.length === 1 &&
    values.get('action')?.[0] === 'register';
  // Registration is the one address here that may carry a query, and it opens the login page. The
  // others need an address without one.
  const known = isRegistration ? ownPages.get('/login/') : uri.query === undefined && ownPages.get(page);
  if (!known) return undefined;
  const [kind, path] = known;
  const ownUri = Uri.parse(path);
  return ownUri && { link: new StoreLink({ kind, uri: ownUri }), path };
}

function readCatalogPage(uri: Uri, values: QueryValues): Parts | undefined {
  const given = new Map<string, string>();
  for (const [key, [value = '', ...more]] of values) {
    // A repeated or unknown key refuses the whole address, as it would be unclear which value
    // counts.
    if (more.length > 0 || !['zvl_category', 'zvl_search', 'zvl_sort'].includes(key)) return undefined;
    given.set(key, value);
  }
  const search = (given.get('zvl_search') ?? '').trim();
  const category = given.get('zvl_category') ?? '0';
  const sort = catalogSorts.get(given.get('zvl_sort') ?? 'recommended');
  // A category is 0 or a number of up to nine digits without a leading zero: 12 passes, 01
  // doesn't.
  if (search.length > longestSearch || !/^(?:0|[1-9][0-9]{0,8})$/.test(category) || !sort) return undefined;
  return {
    link: new StoreLink({ kind: 'shop', uri: uri.replace({ fragment: null }), query: search }),
    path: given.size > 0 ? `/catalog/?${encodeQuery(given)}` : '/catalog/',
    fragment: keptFragment('shop', uri),
    catalogQuery: new CatalogQuery({
      ...sort,
      search,
      category: Number(category) || undefined,
      inStock: true,
    }),
  };
}

/** A page that has the same path on the shop's own site, or nearly so. */
function readShopPage(uri: Uri, values: QueryValues): Parts | undefined {
  const path = uri.path === '/index.html' && uri.query === undefined ? '/' : uri.path;
  const shopUri = Uri.https(buildSettings.storeHost, path, uri.query);
  // The order matters: pages by id, favorites and settings come first and only without a query,
  // then whatever StoreLink knows, and last a search inside a category.
  const link =
    (uri.query === undefined ? readPageById(shopUri) : undefined) ??
    StoreLink.parse(shopUri.toString()) ??
    readCategorySearch(shopUri, values);
  return link && { link, path: pathOf(link), fragment: keptFragment(link.kind, uri) };
}

function readPageById(uri: Uri): StoreLink | undefined {
  // Fifteen digits at most stay below the largest integer that a number holds exactly, so no id is
  // rounded.
  const id = /^\/product\/id\/([1-9][0-9]{0,14})\/?$/.exec(uri.path)?.[1];
  if (id !== undefined) return new StoreLink({ kind: 'productId', uri, productId: Number(id) });
  const page = /^\/(favorites|settings)\/?$/.exec(uri.path)?.[1];
  return page === 'favorites' || page === 'settings' ? new StoreLink({ kind: page, uri }) : undefined;
}

/** The shop's own site searches everywhere at once; the web application also inside a category. */
function readCategorySearch(uri: Uri, values: QueryValues): StoreLink | undefined {
  const [search, ...more] = values.get('s') ?? [];
  if (!uri.path.startsWith('/product-category/') || search === undefined || more.length > 0) return undefined;
  // The link is read again without its search, so that StoreLink can judge the category and the
  // other values by themselves. For ?s=+dht&utm_source=x it gets only utm_source=x, and the search
  // becomes dht.
  const others = [...values].flatMap(([key, all]) =>
    key === 's' ? [] : all.map((value) => [key, value] as const),
  );
  const link = StoreLink.parse(
    uri.replace({ query: others.length > 0 ? encodeQuery(others) : null }).toString(),
  );
  const query = search.trim();
  if (link?.kind !== 'category' || query === '' || query.length > longestSearch) return undefined;
  return new StoreLink({ kind: 'category', uri: link.uri, query });
}

/**
 * The normalized path: a search on the home page, /?s=led, becomes /shop/?s=led, and kinds without
 * a case of their own lose their query.
 */
function pathOf(link: StoreLink): string {
  switch (link.kind) {
    case 'productId':
      return `/product/id/${link.productId}/`;
    case 'favorites':
    case 'settings':
      return `/${link.kind}/`;
    case 'shop':
      return PwaRoute.shopPath(link.query);
    case 'category':
      return PwaRoute.searchPath(link.uri.path, link.query);
    default:
      return link.uri.path;
  }
}

/**
 * A fragment that belongs to another kind of page is dropped without refusing the address:
 * /cart/#gallery shows the cart.
 */
function keptFragment(kind: StoreLinkKind, uri: Uri): Fragment | undefined {
  return fragments[kind]?.find((fragment) => fragment === uri.fragment);
}
