import { buildSettings } from '../../base/build-settings.ts';
import { FormatError } from '../../base/errors.ts';
import { Uri } from '../../base/uri.ts';

const control = /[\x00-\x1f\x7f]/;
const publicPath = /^\/(?:$|(?:product|product-category|category|shop)\/)/;

/** A public page of the shop as a mini-app host may pass it on. What may not be shared cannot be made. */
export class MiniAppPublicShare {
  readonly link: string;
  readonly title: string;

  constructor(link: string, title: string) {
    const uri = publicAddress(link);
    if (!uri || title.length > 256 || control.test(title)) throw new FormatError('invalid_public_share');
    this.link = uri.toString();
    this.title = title;
  }
}

/** Nothing for a link or title that may not be shared. */
export function miniAppPublicShareForLink(link: string, title: string): MiniAppPublicShare | undefined {
  const characters = new Intl.Segmenter('fa').segment(title.replace(new RegExp(control, 'g'), ' '));
  const start = [...characters].slice(0, 240).map(({ segment }) => segment);
  try {
    return new MiniAppPublicShare(link, start.join(''));
  } catch (error) {
    if (error instanceof FormatError) return undefined;
    throw error;
  }
}

function publicAddress(link: string): Uri | undefined {
  // Encoded dots and slashes, or backslashes, could lead out of the public paths.
  if (link.length > 2048 || control.test(link) || /[ \\]|%(?:2e|2f|5c)/i.test(link)) return undefined;
  const uri = Uri.parse(link);
  if (uri?.scheme !== 'https') return undefined;
  const isOurs = uri.host === buildSettings.storeHost || uri.host === buildSettings.webAppHost;
  const isPlain = uri.userInfo === undefined && uri.query === undefined && uri.fragment === undefined;
  const steps = uri.path.split('/');
  return isOurs &&
    isPlain &&
    uri.port === 443 &&
    !steps.includes('.') &&
    !steps.includes('..') &&
    publicPath.test(uri.path)
    ? uri
    : undefined;
}
