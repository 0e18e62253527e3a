import { buildSettings } from '../app/base/build-settings.ts';
import { NativeMessenger } from '../app/features/sign-in/native-messenger.ts';
import type { NameTable } from './network.ts';

/** All of the shop's own names lead to one server, which tells them apart by the "Host" header. */
export function shopNames(port: number): NameTable {
  const { storeHost, secondStoreHost, mediaHost, webAppHost } = buildSettings;
  return Object.fromEntries([storeHost, secondStoreHost, mediaHost, webAppHost].map((name) => [name, port]));
}

/** Where a browser on this machine, which knows none of these names, finds the shop's pages and its bots. */
export function browserAddress(port: number, address: string): string {
  const local = `http://127.0.0.1:${port}`;
  const messenger = NativeMessenger.values.find((known) => address.startsWith(known.botLink()));
  if (messenger) return `${local}/_bot/${messenger.name}${address.slice(messenger.botLink().length)}`;
  const [origin = '', host = ''] = /^https:\/\/([^/?#]+)/.exec(address) ?? [];
  return host in shopNames(port) ? local + address.slice(origin.length) : address;
}
