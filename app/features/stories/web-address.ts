import { Uri } from '../../base/uri.ts';

/** An https address that names a host and no user; nothing for any other text. */
export function webAddress(text: string): Uri | undefined {
  const uri = Uri.parse(text);
  return uri?.scheme === 'https' && uri.host !== '' && !uri.userInfo ? uri : undefined;
}

export function isWebAddress(text: string): boolean {
  return webAddress(text) !== undefined;
}
