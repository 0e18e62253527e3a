/*
 * Recognises the accepted forms of product address in a scanned text and turns them into a
 * `StoreLink`. The text has to match one strict pattern as a whole before a link parser sees it.
 * Short addresses are rewritten first, while those of the shop and the web app are handed on as
 * they were scanned.
 */
import { buildSettings } from '../../base/build-settings.ts';
import { StoreLink } from '../../domain/store-link.ts';
import { PwaRoute } from '../links/pwa-route.ts';

const { qrHost, storeHost, webAppHost } = buildSettings;
const longestText = 2048;
const byCode = pattern(`https://${qrHost}/p/`, '([0-9]{1,32})');
const byId = pattern(`https://${qrHost}/w/`, '([1-9][0-9]{0,14})');
const byWebAppId = pattern(`https://${webAppHost}/product/id/`, '[1-9][0-9]{0,14}');
/**
 * Lets any escaped byte through; what the escapes spell is judged by `isPageName`.
 */
const slug = '((?:[\\p{L}\\p{Nd}_-]|%[0-9A-Fa-f]{2})+)';
const storePage = pattern(`https://${storeHost}/product/`, slug);
const webAppPage = pattern(`https://${webAppHost}/product/`, slug);

/** The product that a scanned text leads to; nothing for any other text, also for other links into the shop. */
export function parseProductQr(text: string): StoreLink | undefined {
  if (text === '' || text.length > longestText || /[\0-\x20\\]/.test(text)) return undefined;
  const code = byCode.exec(text)?.[1];
  if (code !== undefined) return StoreLink.parse(`zelvora://product/${code}`);
  const id = byId.exec(text)?.[1];
  // The short address with id 42 becomes `/product/id/42/` on the web app's host, the form that
  // `PwaRoute` is given for the web app's own links.
  if (id !== undefined) return PwaRoute.fromAppLink(`https://${webAppHost}/product/id/${id}/`)?.link;
  if (byWebAppId.test(text)) return PwaRoute.fromAppLink(text)?.link;

  const ofWebApp = webAppPage.exec(text)?.[1];
  const page = ofWebApp ?? storePage.exec(text)?.[1];
  if (page === undefined || !isPageName(page)) return undefined;
  const link = ofWebApp === undefined ? StoreLink.parse(text) : PwaRoute.fromAppLink(text)?.link;
  return link?.kind === 'product' ? link : undefined;
}

/**
 * Escapes nothing but dots, so `start` must hold no other character that is special in a pattern.
 * Case counts, and one closing slash is allowed.
 */
function pattern(start: string, end: string): RegExp {
  return new RegExp(`^${start.replaceAll('.', '\\.')}${end}/?$`, 'u');
}

/**
 * Checks the decoded name, where combining marks and the zero-width non-joiner are allowed too.
 */
function isPageName(written: string): boolean {
  try {
    return /^[\p{L}\p{M}\p{Nd}_\-\u200c]+$/u.test(decodeURIComponent(written));
  } catch {
    return false; // escapes that are no UTF-8 name no page
  }
}
