import { type JsonObject, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';

/** The allow-list of a payment: which pages may be shown on the way through it, as the order names them. */
export class PaymentNavigation {
  readonly url: Uri | undefined;
  /** Where the payment page leads when it is done. */
  readonly returnUrl: Uri | undefined;
  readonly allowedHosts: ReadonlySet<string>;

  constructor({ url, return_url: returnUrl, allowed_hosts: hosts }: Readonly<JsonObject>) {
    this.url = Uri.parse(textForm(url));
    this.returnUrl = Uri.parse(textForm(returnUrl));
    this.allowedHosts = new Set(
      Array.isArray(hosts) ? hosts.filter((host): host is string => typeof host === 'string') : [],
    );
  }

  /** There is a page on which the order can be paid. */
  get supported(): boolean {
    return this.allows(this.url);
  }

  allows(url: Uri | undefined): boolean {
    return (
      url?.scheme === 'https' &&
      url.port === 443 &&
      url.host !== '' &&
      !url.userInfo &&
      this.allowedHosts.has(url.host)
    );
  }

  /** The page that is shown now is the one at which the payment ends. */
  completed(address: string): boolean {
    const { url, returnUrl } = this;
    const shown = Uri.parse(address);
    return (
      this.allows(returnUrl) &&
      this.allows(shown) &&
      written(returnUrl) !== written(url) &&
      written(returnUrl) === written(shown)
    );
  }
}

/** As a browser writes an address, with escapes in capitals: shops and banks write them in either case. */
function written(url: Uri | undefined): string {
  const address = url?.path === '' ? url.replace({ path: '/' }) : url;
  return String(address)
    .replace(/[^\x21-\x7e]+/g, encodeURIComponent)
    .replace(/%[0-9a-f]{2}/gi, (code) => code.toUpperCase());
}
