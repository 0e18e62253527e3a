import { buildSettings } from '../app/base/build-settings.ts';
import { NativeMessenger } from '../app/features/sign-in/native-messenger.ts';
import { paymentHost, untrustedPaymentHost } from '../sample-shop/payment-hosts.ts';
import { referenceHost } from '../sample-shop/reference-host.ts';
import type { NameTable } from './network.ts';

/** All names of the shop and its bank lead to one server, which tells them apart by the "Host" header. */
export function shopNames(port: number): NameTable {
  const { storeHost, secondStoreHost, mediaHost, webAppHost } = buildSettings;
  const names = [storeHost, secondStoreHost, mediaHost, webAppHost, paymentHost, referenceHost];
  return { ...Object.fromEntries(names.map((name) => [name, port])), [untrustedPaymentHost]: 'untrusted' };
}

/** Where a browser on this machine, which knows none of these names, finds the shop's pages and its bots. */
export function browserAddress(port: number, address: string): string {
  const local = `http://127.0.0.1:${port}`;
  const messenger = NativeMessenger.values.find((known) => address.startsWith(known.botLink()));
  if (messenger) return `${local}/_bot/${messenger.name}${address.slice(messenger.botLink().length)}`;
  const [origin = '', host = ''] = /^https:\/\/([^/?#]+)/.exec(address) ?? [];
  return host in shopNames(port) ? local + address.slice(origin.length) : address;
}
