/*
 * Lets tests in a browser drive real hosts that live in this Node process, over one WebSocket
 * server on the loopback address. A test first connects to `/control` and calls `start`, which
 * makes a host and answers with its path; the page then connects under that path and is wired to
 * the host. The map `hosts` joins the two connections. When the control connection closes, its
 * host goes too, and the returned function ends whatever is left.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { type WebSocket as Socket, WebSocketServer } from 'ws';
import { Port } from '../app/platform/port.ts';
import { SocketWire } from '../app/platform/socket-wire.ts';
import {
  type ChannelMethodName,
  type TestHostCalls,
  type TestPageCalls,
  testHostCallNames,
  testPageCallNames,
} from '../app/platform/test-contract.testing.ts';
import type { SampleShop } from '../sample-shop/server.ts';
import { Host } from './host.ts';
import { shopNames } from './shop-names.ts';
import type { TestHost } from './test-platform.testing.ts';
import { WebFrames } from './web-frames.ts';

/** Runs beside the browser while view tests do, and makes a host for each test that asks for one. */
export default async function setUp(project: TestProject): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-views-'));
  const token = randomBytes(32).toString('hex');
  const hosts = new Map<string, TestHost>();
  const frames = new WebFrames();
  const shops: Promise<SampleShop>[] = [];
  let sharedShop: Promise<SampleShop> | undefined;
  let made = 0;
  let shoppers = 0;

  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    maxPayload: 2 ** 29,
    // A page can set no headers on a WebSocket, so the token travels as a second protocol name.
    // The answer picks the first, as a browser drops a connection whose answer names none it
    // offered.
    handleProtocols: () => 'zelvora-host',
    // Compares the whole header, so the client must offer exactly these two names, in this order.
    verifyClient: ({ req }: { req: IncomingMessage }) =>
      req.headers['sec-websocket-protocol'] === `zelvora-host, ${token}`,
  });
  server.on('connection', (socket, { url = '' }) => {
    if (url === '/control') control(socket);
    else hosts.get(url)?.connect(wireOf(socket), { frames });
  });
  // With port 0 the system picks a free one, which is known only once the server listens.
  await once(server, 'listening');
  project.provide('testHost', { port: (server.address() as AddressInfo).port, token });

  return async () => {
    // The order matters: connections go first, then the hosts and shops, and last the folder in
    // which the hosts keep their files.
    for (const socket of server.clients) socket.terminate();
    server.close();
    frames.close();
    await Promise.all([...hosts.values()].map((host) => host.close()));
    for (const shop of shops) await (await shop).close();
    rmSync(folder, { recursive: true, force: true });
  };

  /** The sample shop starts with the first test that needs it and serves all that want none of their own. */
  function openShop(kind: true | 'own'): Promise<SampleShop> {
    if (kind !== 'own' && sharedShop) return sharedShop;
    // Imported only here, so that a run without a shop never loads it. The promise is kept rather
    // than the shop, so tests that ask at the same moment share one.
    const shop = import('../sample-shop/server.ts').then(({ startSampleShop }) => startSampleShop());
    shops.push(shop);
    if (kind !== 'own') sharedShop = shop;
    return shop;
  }

  /** Leaves in the phone's store what a sign-in does. */
  async function signIn(
    host: Host,
    { accounts }: SampleShop['shop'],
    account: number | 'new',
  ): Promise<void> {
    // Counts up over the whole run, because tests share a shop: the third shopper's number ends in
    // 0000003.
    const phone = `+98913${String(++shoppers).padStart(7, '0')}`;
    const id = account === 'new' ? accounts.create(phone, 'خریدار') : account;
    const session = JSON.stringify(accounts.signIn(id, 'phone'));
    await host.stores.secureStoreService().write({ key: 'zelvora.native-session', value: session });
  }

  /** One test's hold on its host; the host goes when the test does. */
  function control(socket: Socket): void {
    const test = new Port<TestPageCalls>(wireOf(socket), testPageCallNames);
    const path = `/host-${++made}`;
    // Puts a method on the host's channel that passes each call on to the page, so the test in the
    // browser decides the answer.
    const answer = (host: TestHost, { channel, method }: ChannelMethodName) =>
      host.channels.answer(channel, {
        [method]: (argument) => test.remote.channels.answer({ channel, method, argument }),
      });
    // Looked up at each call, since the control connection exists before `start` has made the
    // host.
    const its = (): TestHost => {
      const host = hosts.get(path);
      if (!host) throw new Error('This test has no host yet');
      return host;
    };
    let itsShop: SampleShop['shop'] | undefined;
    const calls: TestHostCalls['host'] = {
      start: async (options) => {
        const shop = options.shop ? await openShop(options.shop) : undefined;
        itsShop = shop?.shop;
        const host: TestHost = new Host({
          folder: join(folder, path),
          names: shop ? shopNames(shop.port) : {},
          outside: false,
        });
        // Entered before the steps that may fail, so that the host is found and closed even if
        // signing in throws.
        hosts.set(path, host);
        if (itsShop && options.account !== null) await signIn(host, itsShop, options.account);
        if (itsShop) host.phone.googleAccounts = itsShop.google;
        for (const name of options.answers) answer(host, name);
        await host.device.change(options.device);
        // Taken last, when sign-in, answers and device are in place. The page must use this `path`
        // for its own connection.
        return { path, start: host.pageStart() };
      },
      answer: async (name) => answer(its(), name),
      // The call brings null where no method is named; `silence` takes that as a left-out
      // argument.
      silence: async ({ channel, method }) => its().channels.silence(channel, method ?? undefined),
      emit: ({ channel, event }) => its().channels.emit(channel, event),
      invoke: ({ channel, method, argument }) => its().channels.invoke(channel, method, argument),
      change: (part) => its().device.change(part),
      back: () => its().device.back(),
      loseNextAnswer: async (part) => its().network.loseNextAnswer(part),
      setOnline: async (online) => {
        its().network.online = online;
      },
      // Empty when the test has no shop or no message went to that number.
      codeFor: async (phone) => itsShop?.textMessages.last.get(phone)?.code ?? '',
    };
    test.serve<TestHostCalls>({ host: calls }, testHostCallNames);
    // Otherwise the hosts of finished tests would pile up until the run ends.
    void test.closed.then(() => {
      void hosts.get(path)?.close();
      hosts.delete(path);
    });
  }
}

/**
 * The types of `ws` and of the browser differ, hence the detour over `unknown`.
 */
function wireOf(socket: Socket): SocketWire {
  return new SocketWire(socket as unknown as WebSocket);
}
