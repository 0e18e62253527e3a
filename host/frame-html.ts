import { readFrameAddress } from './frame-address.ts';

/** Attributes that lead to another host, or out of the web. */
const leading =
  /(\s(?:href|src|action|formaction|poster)\s*=\s*["']?)((?!javascript:|data:|blob:|about:)(?:[a-z][a-z0-9+.-]*:|\/\/)[^\s"'>]*)/gi;
const innerFrame = /(<i?frame\b[^>]*?\ssrc\s*=\s*["']?)([^\s"'>]*)/gi;

/**
 * Rewrites the links of a document so that they lead through the reverse proxy, as `lead` and, for the frames inside,
 * `leadInside` say. The document is read as Latin-1, byte for byte, whatever its encoding. As on a phone, there are no
 * other windows and no files to choose.
 */
export function frameHtml(
  html: string,
  lead: (address: string) => string,
  leadInside: (address: string) => string,
): string {
  const change = (by: (address: string) => string) => (_: string, before: string, address: string) =>
    before + by(address);
  return html
    .replace(innerFrame, change(leadInside))
    .replace(leading, (all, before: string, address: string) =>
      readFrameAddress(address) ? all : before + lead(address),
    )
    .replace(/\starget\s*=\s*(["']?)_(?:blank|top|parent)\1/gi, '')
    .replace(/\stype\s*=\s*(["']?)file\1/gi, '$& disabled');
}
