import { buildSettings } from '../app/base/build-settings.ts';
import type { NameTable } from './network.ts';

/** All of the shop's own names lead to one server, which tells them apart by the "Host" header. */
export function shopNames(port: number): NameTable {
  const { storeHost, secondStoreHost, mediaHost, webAppHost } = buildSettings;
  return Object.fromEntries([storeHost, secondStoreHost, mediaHost, webAppHost].map((name) => [name, port]));
}
