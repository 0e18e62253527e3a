/*
 * Runs the sample shop as an HTTP and websocket server on a loopback port. `openShop` installs the
 * features on a `Shop`, and `startSampleShop` puts a server before it. A request passes from
 * `addressOf`, which reads host and path, to `exchange`, which applies planned faults around the
 * route's handler, and then to `send`. Websocket upgrades use the same address lookup and fault
 * plans but go to the shop's socket gate. Started directly, the module reads its options from the
 * command line and closes the shop on a signal.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { parseArgs } from 'node:util';
import { buildSettings } from '../app/base/build-settings.ts';
import { type Clock, delay, systemClock } from '../app/base/clock.ts';
import { orderlyServer } from '../host/orderly-server.ts';
import type { SpecialCaseName } from './catalog/special-cases.ts';
import { type Answer, emptyAnswer, refusal } from './http/answer.ts';
import { compressed } from './http/compressed.ts';
import { BadRequest, type ShopHost, ShopRequest } from './http/shop-request.ts';
import { asStranger, isStranger } from './http/stranger.ts';
import { paymentHost } from './payment-hosts.ts';
import { referenceHost } from './reference-host.ts';
import { accountRoutes } from './routes/account.ts';
import { accountEventRoutes } from './routes/account-events.ts';
import { accountMergeRoutes } from './routes/account-merge.ts';
import { addressRoutes } from './routes/addresses.ts';
import { adminCurrencyRoutes } from './routes/admin-currency.ts';
import { adminPhotoRoutes } from './routes/admin-photos.ts';
import { adminTitleRoutes } from './routes/admin-titles.ts';
import { bootstrapRoutes } from './routes/bootstrap.ts';
import { cartRoutes } from './routes/cart.ts';
import { catalogSocket } from './routes/catalog-socket.ts';
import { checkoutRoutes } from './routes/checkout.ts';
import { contentDemandRoutes } from './routes/content-demand.ts';
import { controlRoutes } from './routes/control.ts';
import { favoriteRoutes } from './routes/favorites.ts';
import { fileRoutes } from './routes/files.ts';
import { galleryReportRoutes } from './routes/gallery-report.ts';
import { homeShelves } from './routes/home.ts';
import { linkRoutes } from './routes/links.ts';
import { mapRoutes } from './routes/map.ts';
import { mediaRoutes } from './routes/media.ts';
import { messageRoutes } from './routes/messages.ts';
import { messengerSignInRoutes } from './routes/messenger-sign-in.ts';
import { notificationRoutes } from './routes/notifications.ts';
import { orderNoticeRoutes } from './routes/order-notices.ts';
import { orderRoutes } from './routes/orders.ts';
import { paymentRoutes } from './routes/payments.ts';
import { phoneLinkRoutes } from './routes/phone-link.ts';
import { photoRequestRoutes } from './routes/photo-requests.ts';
import { productRoutes } from './routes/products.ts';
import { publicEventRoutes } from './routes/public-events.ts';
import { rateRoutes } from './routes/rates.ts';
import { recentlyViewedRoutes } from './routes/recently-viewed.ts';
import { referencePages } from './routes/reference-pages.ts';
import { releaseRoutes } from './routes/releases.ts';
import { requestRoutes } from './routes/requests.ts';
import { shopperSocket } from './routes/shopper-socket.ts';
import { signInRoutes } from './routes/sign-in.ts';
import { sitePages } from './routes/site-pages.ts';
import { updateEventRoutes } from './routes/update-events.ts';
import { viewerPresenceRoutes } from './routes/viewer-presence.ts';
import { websiteHandOff } from './routes/website-hand-off.ts';
import { Shop } from './shop.ts';
import { RequestIdReused } from './state/answered-requests.ts';
import type { Fault } from './state/faults.ts';

/**
 * Every feature of the shop. A new one has a file of its own in `routes/` and a place in this list.
 * The first route that fits a path takes it, so the site's pages, which fit nearly all, stand last.
 */
const features: readonly ((shop: Shop) => void)[] = [
  bootstrapRoutes,
  homeShelves,
  productRoutes,
  catalogSocket,
  mediaRoutes,
  rateRoutes,
  adminTitleRoutes,
  adminCurrencyRoutes,
  adminPhotoRoutes,
  linkRoutes,
  viewerPresenceRoutes,
  galleryReportRoutes,
  photoRequestRoutes,
  contentDemandRoutes,
  fileRoutes,
  signInRoutes,
  messengerSignInRoutes,
  phoneLinkRoutes,
  accountRoutes,
  accountMergeRoutes,
  orderRoutes,
  orderNoticeRoutes,
  notificationRoutes,
  accountEventRoutes,
  addressRoutes,
  mapRoutes,
  shopperSocket,
  publicEventRoutes,
  favoriteRoutes,
  recentlyViewedRoutes,
  cartRoutes,
  checkoutRoutes,
  paymentRoutes,
  referencePages,
  releaseRoutes,
  updateEventRoutes,
  messageRoutes,
  requestRoutes,
  websiteHandOff,
  controlRoutes,
  sitePages,
];

/**
 * Each option may be left out: `openShop` fills in 2000 products, the seed `shop` and the system
 * clock, and `startSampleShop` takes port 0.
 */
export interface SampleShopOptions {
  /** 0 takes a free one. */
  readonly port?: number;
  /** How many products stand on the shelves. */
  readonly products?: number;
  readonly seed?: string;
  /**
   * Source of time for the `Date` header, planned delays and the services that `Shop` hands it to,
   * so a caller with a clock of its own steers them all together.
   */
  readonly clock?: Clock;
  /** Keeps the shop's state and its rendered pictures over a restart; without one they end with the process. */
  readonly folder?: string;
}

export interface SampleShop {
  /**
   * The port that was really bound, read after the server listens, so it is right even when 0 was
   * asked for.
   */
  readonly port: number;
  /** Ids of the products that show the rare states. */
  readonly examples: Readonly<Record<SpecialCaseName, number>>;
  /** The shop itself: its catalog, events, faults and switches. */
  readonly shop: Shop;
  close(): Promise<void>;
}

/**
 * Names must stand here in lower case and without a port, because `addressOf` brings the `Host`
 * header into that form before it looks here.
 */
const hostNames: Readonly<Record<string, ShopHost>> = {
  [buildSettings.storeHost]: 'store',
  [buildSettings.secondStoreHost]: 'store',
  [buildSettings.mediaHost]: 'media',
  [buildSettings.webAppHost]: 'web-app',
  [paymentHost]: 'payments',
  [referenceHost]: 'reference',
  // For a person with a browser on this machine.
  localhost: 'store',
  '127.0.0.1': 'store',
};

/** The shop with all its features, without a server. */
export function openShop(options: Omit<SampleShopOptions, 'port'> = {}): Shop {
  const shop = new Shop({
    clock: options.clock ?? systemClock,
    products: options.products ?? 2000,
    seed: options.seed ?? 'shop',
    folder: options.folder,
  });
  // Features are installed on a fully constructed shop, so each may use every service at once.
  for (const install of features) install(shop);
  return shop;
}

/** Opens the shop on one loopback port, for HTTP and websockets alike. */
export async function startSampleShop(options: SampleShopOptions = {}): Promise<SampleShop> {
  const shop = openShop(options);
  const server = orderlyServer((message, response) => {
    // `serve` is asynchronous, so its failure has to be caught here or it would be an unhandled
    // rejection. Part of the answer may already be on its way by then, which is why the connection
    // is ended instead of answered.
    serve(shop, message, response).catch((error: unknown) => {
      console.error('sample shop:', error);
      response.destroy();
    });
  });
  server.on('upgrade', (message, stream, head) => {
    // After an upgrade the HTTP server no longer looks after this stream, and an `error` event
    // without a listener would end the process.
    stream.on('error', () => stream.destroy());
    const address = addressOf(message);
    // A websocket handshake is a GET, so it strikes the faults planned for that method. Of those
    // only `break` has an effect here. A host that is not the shop's gets its stream closed,
    // without the 421 of an ordinary request.
    if (!address || shop.faults.strike('GET', address.path).some((fault) => fault.kind === 'break'))
      stream.destroy();
    else shop.sockets.upgrade(message, stream, head, address.path);
  });
  // A port that is already taken rejects the start.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port ?? 0, '127.0.0.1', resolve);
  });

  return {
    port: (server.address() as AddressInfo).port,
    examples: shop.catalog.examples,
    shop,
    async close() {
      // `server.close` takes no new connections and calls back only when the open ones have ended.
      // So the promise is made first, the shop then ends its streams and sockets, and the
      // remaining HTTP connections are cut; awaiting any earlier could last as long as a client
      // stays. `closeAllConnections` does not reach upgraded sockets, which are left to
      // `shop.close`.
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      shop.close();
      server.closeAllConnections();
      await closed;
    },
  };
}

/** Which of the shop's hosts is asked for which path; nothing for a name that is not the shop's. */
function addressOf(
  message: IncomingMessage,
): { host: ShopHost; path: string; query: URLSearchParams } | undefined {
  // `LOCALHOST:8787` is looked up as `localhost` and gives `store`.
  const host = hostNames[(message.headers.host ?? '').toLowerCase().replace(/:[0-9]+$/, '')];
  // `/a%20b?x=1#top` gives the path `/a%20b` and the query `x=1`. The split comes before decoding,
  // so an encoded question mark stays part of the path.
  const [, raw = '', query = ''] = /^([^?#]*)\??([^#]*)/.exec(message.url ?? '') ?? [];
  try {
    // A slash that arrives encoded is no path step.
    return host && !/%2f/i.test(raw)
      ? { host, path: decodeURIComponent(raw), query: new URLSearchParams(query) }
      : undefined;
  } catch {
    return undefined; // an escape that is not UTF-8
  }
}

/**
 * Without an outcome the socket is destroyed and the client gets no answer at all. An answer that
 * is to be cut skips compression, so `cutAfter` counts bytes of the plain body.
 */
async function serve(shop: Shop, message: IncomingMessage, response: ServerResponse): Promise<void> {
  response.setHeader('date', new Date(shop.clock.now()).toUTCString());
  const address = addressOf(message);
  // This comes before `exchange`, so a request for an unknown host uses up no planned fault.
  if (!address) {
    send(response, refusal(421, 'unknown_host'), false);
    return;
  }
  const request = new ShopRequest(message, address.host, address.path, address.query);
  const outcome = await exchange(shop, request);
  if (!outcome) message.socket.destroy();
  else if (outcome.cutAfter !== undefined) send(response, outcome.answer, false, outcome.cutAfter);
  else {
    const answer = await compressed(outcome.answer, request.header('accept-encoding'));
    // HEAD goes through compression too, so its `content-length` is that of the body which is left
    // out.
    send(response, answer, request.method === 'HEAD');
  }
}

/** Answers a request, with the faults that are planned for it; nothing when the connection breaks. */
export async function exchange(
  shop: Shop,
  request: ShopRequest,
): Promise<{ answer: Answer; cutAfter?: number | undefined } | undefined> {
  // One strike serves the whole request, and the kinds then apply in a fixed order, however they
  // were planned: delay, break, refuse, drop-answer, cut-body. `break` returns before the handler
  // has run, so nothing has changed in the shop. `drop-answer` returns after it, which gives a
  // write that took effect but was never confirmed.
  const faults = shop.faults.strike(request.method, request.path);
  // Finds the first planned fault of a kind and narrows its type, so `ms` or `bytes` can be read
  // without a cast.
  const fault = <Kind extends Fault['kind']>(kind: Kind) =>
    faults.find((planned): planned is Extract<Fault, { kind: Kind }> => planned.kind === kind);
  const late = fault('delay');
  if (late) await delay(shop.clock, late.ms);
  if (fault('break')) return undefined;
  const refused = fault('refuse');
  // A refusal stands in for the handler, so the route has no effect.
  const answer = refused ? refuse(refused) : await answerTo(shop, request);
  // A planned cut goes before one that the answer brings along. `??` lets a cut at 0 bytes count
  // as well.
  return fault('drop-answer') ? undefined : { answer, cutAfter: fault('cut-body')?.bytes ?? answer.cutAfter };
}

/**
 * The fault's own headers are merged last and may replace the JSON content type. Without a reason
 * Node writes the usual phrase for the status.
 */
function refuse({ status, body, reason, headers }: Extract<Fault, { kind: 'refuse' }>): Answer {
  const answer = body
    ? {
        ...emptyAnswer(status),
        headers: { 'content-type': 'application/json' },
        body: Buffer.from(JSON.stringify(body)),
      }
    : refusal(status, 'refused');
  return { ...answer, headers: { ...answer.headers, ...headers }, ...(reason && { reason }) };
}

async function answerTo(shop: Shop, request: ShopRequest): Promise<Answer> {
  try {
    // The router gives a number instead of a handler when no route takes the request, and that
    // number becomes the status.
    const handler = shop.router.find(request);
    if (typeof handler === 'number') return refusal(handler, handler === 405 ? 'wrong_method' : 'not_found');
    // The `await` keeps a rejected handler inside this `try`; handing on the bare promise would
    // carry its error past the `catch`.
    const answer = await handler(request);
    return isStranger ? asStranger(request.path, answer) : answer;
  } catch (error) {
    if (error instanceof BadRequest) return error.answer;
    if (error instanceof RequestIdReused) return refusal(409, 'request_id_reused');
    console.error('sample shop:', request.method, request.path, error);
    return refusal(500, 'internal_error');
  }
}

/**
 * `content-length` tells the full length even when the body is cut: with 500 bytes and `cutAfter`
 * 10, the client is promised 500, gets 10 and loses the connection. A stream has no length known
 * beforehand and a 304 carries no body, so neither gets the header.
 */
function send(response: ServerResponse, answer: Answer, headOnly: boolean, cutAfter?: number): void {
  const length: Record<string, string | number> =
    answer.stream || answer.status === 304 ? {} : { 'content-length': answer.body.length };
  response.writeHead(answer.status, answer.reason, { ...answer.headers, ...length });
  if (answer.stream) {
    // Sends the head at once, so the client knows that the stream is open before its first data.
    response.flushHeaders();
    answer.stream(response);
  } else if (cutAfter !== undefined)
    response.write(answer.body.subarray(0, cutAfter), () => response.destroy());
  else response.end(headOnly ? undefined : answer.body);
}

// Importing the module, as the tests do, opens nothing.
if (import.meta.main) {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '8787' },
      products: { type: 'string', default: '2000' },
      data: { type: 'string' },
    },
  });
  const started = await startSampleShop({
    port: Number(values.port),
    products: Number(values.products),
    ...(values.data && { folder: values.data }),
  });
  console.log(`The sample shop is open: http://127.0.0.1:${started.port}/`);
  // The process exits only after the shop has closed its database. `once` removes the handler, so
  // a second signal of the same kind ends the process at once.
  const end = () => void started.close().then(() => process.exit());
  process.once('SIGINT', end);
  process.once('SIGTERM', end);
}
