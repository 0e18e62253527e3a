/*
 * Decides where a link on a product page leads. openResource takes links from the page's content
 * and starts a download if the address is a file on the shop's hosts; otherwise it passes the
 * address to open, which tries a reference page, a known product and a store link in that order,
 * and ends with a message. openResource is an arrow field, so it keeps its instance when handed to
 * a component as a bare callback.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { PageContext } from '../../app-state/page-context.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';
import { ZvToast } from '../../design/toasts/toast.ts';
import type { Product } from '../../domain/product.ts';
import { StoreLink } from '../../domain/store-link.ts';
import { ReferenceNavigation } from '../../features/links/reference-navigation.ts';

const fileHosts: readonly string[] = [buildSettings.storeHost, `www.${buildSettings.storeHost}`];
/**
 * The ending must close the name, in either case of letters: "A.PDF" fits, "a.pdf.html" doesn't.
 */
const fileShape = /\.(?:pdf|zip|stl|step|gerber|bin|hex|txt|csv|docx|xlsx)$/i;

/** Follows the links of a product's page: to files, to other pages of the shop, and to documents elsewhere. */
export class ProductLinks {
  private readonly _hub: AppState;
  private readonly _context: PageContext;

  constructor(hub: AppState, context: PageContext) {
    this._hub = hub;
    this._context = context;
  }

  /** Begins to download a file of the shop; everything else is opened. */
  readonly openResource = async (url: string): Promise<void> => {
    const uri = Uri.parse(url);
    // An address that can't be parsed gives undefined here and ends silently as well.
    if (uri?.scheme !== 'https') return;
    // Without path segments the name is "download", which has no listed ending, so such an address
    // is opened.
    const filename = uri.pathSegments?.at(-1) ?? 'download';
    if (fileHosts.includes(uri.host) && fileShape.test(filename))
      await this._download(filename, uri.toString());
    else this.open(url);
  };

  open(url: string): void {
    const uri = Uri.parse(url);
    // An address with a user part or another port, such as 8443, is ignored without a message.
    if (uri?.scheme !== 'https' || uri.host === '' || uri.userInfo || uri.port !== 443) return;
    const { pages } = this._context;
    if (!ReferenceNavigation.firstParty(uri)) {
      pages.open({ kind: 'reference', uri, title: 'مرجع محصول' });
      return;
    }
    // A product already in memory is opened directly; a store link is tried when none has this
    // address.
    const product = this._productAt(uri);
    if (product) {
      pages.open({ kind: 'product', products: [product] });
      return;
    }
    const link = StoreLink.parse(atShop(uri).toString());
    if (link?.kind === 'product' || link?.kind === 'category') pages.open({ kind: 'storeLink', link });
    else ZvToast.show(this._context, 'این پیوند از بخش مربوط در برنامه قابل دسترسی است.');
  }

  private async _download(filename: string, url: string): Promise<void> {
    try {
      await this._hub.transfers.enqueue(filename, url);
      // The page may have been closed while the transfer was being queued; the download goes on,
      // but the list of transfers isn't opened then.
      if (this._context.mounted) this._context.pages.open({ kind: 'transfers' });
    } catch {
      ZvToast.show(this._context, 'دریافت فایل شروع نشد. دوباره تلاش کنید.', { kind: 'error' });
    }
  }

  private _productAt(uri: Uri): Product | undefined {
    const path = readablePath(uri);
    // Goes through the known products one by one and takes the first whose link has the same host
    // and readable path; query and fragment play no part.
    return [...this._hub.knownProducts.values()].find((product) => {
      const link = Uri.parse(product.link);
      return link?.host === uri.host && readablePath(link) === path;
    });
  }
}

/** The path without its escapes, which the shop and its editors write in different letters. */
function readablePath({ path, pathSegments }: Uri): string {
  return pathSegments?.join('/') ?? path;
}

/** The same address under the shop's own name. */
function atShop({ path, query, fragment }: Uri): Uri {
  return Uri.https(buildSettings.storeHost, path, query).replace({ fragment: fragment ?? null });
}
