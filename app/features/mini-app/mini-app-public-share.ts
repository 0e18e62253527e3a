import { buildSettings } from '../../base/build-settings.ts';
import { FormatError } from '../../base/errors.ts';
import { firstCharacters } from '../../base/first-characters.ts';
import { Uri } from '../../base/uri.ts';

const longestUrl = 2048;
const longestTitle = 256;
const control = /[\x00-\x1f\x7f]/;
const publicPath = /^\/(?:$|(?:product|product-category|category|shop)\/)/;

/** A public page of the shop as a mini-app host may pass it on. What may not be shared cannot be made. */
export class MiniAppPublicShare {
  readonly url: string;
  readonly title: string;

  constructor(url: string, title: string) {
    this.url = MiniAppPublicShare._publicUrl(url);
    this.title = MiniAppPublicShare._publicTitle(title);
  }

  /** Never the page itself: such texts end up in logs. */
  toString(): string {
    return 'MiniAppPublicShare(public catalog link)';
  }

  private static _publicUrl(text: string): string {
    // Encoded dots and slashes, or backslashes, could lead out of the public paths.
    const isPlain = text.length <= longestUrl && !control.test(text) && !/[ \\]|%(?:2e|2f|5c)/i.test(text);
    const uri = isPlain ? Uri.parse(text) : undefined;
    if (!uri || !isPublic(uri)) throw new FormatError('invalid_public_share');
    return new URL(uri.toString()).href; // nothing is left that it would tidy away, only letters to encode
  }

  private static _publicTitle(text: string): string {
    if (text.length > longestTitle || control.test(text)) throw new FormatError('invalid_public_share');
    return text;
  }
}

/** Nothing for a page or title that may not be shared. */
export function miniAppPublicShareForLink(url: string, title: string): MiniAppPublicShare | undefined {
  try {
    return new MiniAppPublicShare(url, firstCharacters(title.replace(new RegExp(control, 'g'), ' '), 240));
  } catch (error) {
    if (error instanceof FormatError) return undefined;
    throw error;
  }
}

function isPublic({ scheme, host, userInfo, port, path, query, fragment }: Uri): boolean {
  const isOurs = host === buildSettings.storeHost || host === buildSettings.webAppHost;
  const isPage = userInfo === undefined && query === undefined && fragment === undefined;
  const hasSteps = path.split('/').some((step) => step === '.' || step === '..');
  return scheme === 'https' && port === 443 && isOurs && isPage && !hasSteps && publicPath.test(path);
}
