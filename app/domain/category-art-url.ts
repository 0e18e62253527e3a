import { buildSettings } from '../base/build-settings.ts';
import { Uri } from '../base/uri.ts';
import { catalogMediaUrl } from './catalog-media-url.ts';

const longestAddress = 2048;
const datedPublicMedia = /^\/[0-9]{4}\/(?:0[1-9]|1[0-2])\/[^/]+\.(?:jpe?g|png|webp|avif|gif)$/i;
const uploads = '/wp-content/uploads';

/** The address of a category's picture in its normal form; nothing unless it is one of the shop's own uploads. */
export function categoryArtUrl(text: string | undefined): string | undefined {
  if (text === undefined || text.length > longestAddress || text !== text.trim()) return undefined;
  // What hides a step to another folder is refused before anybody tidies the address.
  if (/[\\\x00-\x1f]|%(?:2f|5c|00|2e)|\/\.\.?\//i.test(text)) return undefined;
  const uri = Uri.parse(text);
  if (uri?.scheme !== 'https' || uri.port !== 443) return undefined;
  if (uri.userInfo !== undefined || uri.fragment !== undefined) return undefined;
  if (uri.query !== undefined && !/^(?:v|ver)=[a-zA-Z0-9_.-]{1,128}$/.test(uri.query)) return undefined;
  const path = publicPath(uri);
  return path !== undefined && datedPublicMedia.test(path) ? catalogMediaUrl(uri.toString()) : undefined;
}

function publicPath(uri: Uri): string | undefined {
  if (uri.host === buildSettings.mediaHost) return uri.path;
  if (uri.host !== buildSettings.storeHost || !uri.path.startsWith(`${uploads}/`)) return undefined;
  return uri.path.slice(uploads.length);
}
