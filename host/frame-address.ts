import { decodeComponent, Uri } from '../app/base/uri.ts';

/** Where a document lies: in the frame of a page, or in one inside it. */
export type FrameDepth = 'page' | 'inner';

export interface FrameTarget {
  /** The page's own. */
  readonly key: string;
  readonly depth: FrameDepth;
  /** The address that is meant, as it was written. */
  readonly url: string;
}

/** Stands in the place of a host where the whole address is written out behind it. */
const worded = 'address';

/**
 * Where a browser finds a foreign document behind the reverse proxy. Browsers take every name below "localhost" for
 * this machine: so each host keeps an origin of its own, and each page lies under a key that nobody can guess.
 */
export function frameAddress(url: string, depth: FrameDepth, key: string, port: number): string {
  const uri = Uri.parse(url);
  const isCommon = uri?.scheme === 'https' && uri.port === 443 && uri.userInfo === undefined;
  if (!isCommon || !/^[a-z0-9-]+(\.[a-z0-9-]+)+$/.test(uri.host)) return wordedAddress(url, depth, key, port);
  return `${originOf(uri.host, depth, key, port)}${url.replace(/^[^/]*\/\/[^/?#]*/, '')}`;
}

/** The same for any address at all; a browser that comes there is led on. */
export function wordedAddress(url: string, depth: FrameDepth, key: string, port: number): string {
  return `${originOf(worded, depth, key, port)}/${encodeURIComponent(url)}`;
}

function originOf(host: string, depth: FrameDepth, key: string, port: number): string {
  return `http://${host}.${depth}.${key}.localhost:${port}`;
}

/** What is meant by such an address; nothing when it is none. */
export function readFrameAddress(address: string): FrameTarget | undefined {
  const [, host, depth, key, path = ''] =
    /^http:\/\/([a-z0-9.-]+)\.(page|inner)\.([0-9a-f]+)\.localhost(?::[0-9]+)?(.*)$/s.exec(address) ?? [];
  if (!host || !key) return undefined;
  const url = host === worded ? decodeComponent(path.slice(1)) : `https://${host}${path}`;
  return url === undefined ? undefined : { key, depth: depth === 'inner' ? 'inner' : 'page', url };
}
