/*
 * Starts the whole application on a test platform and hands a test the means to interrupt it. The
 * application's requests run through a wrapped `send`, which counts those under way and can make
 * the shop look busy; `pass` reads that count, so that the fake clock moves only once the requests
 * have settled. The setup also picks a product, an order and a conversation, and fills the cart
 * and the comparison, so that the pages opened later have something to show.
 */
import { onTestFinished } from 'vitest';
import type { AppState } from '../app-state/app-state.ts';
import { TestHub } from '../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../app-state/whole-app-state.testing.ts';
import { buildSettings } from '../base/build-settings.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { intValue, objectList } from '../base/json.ts';
import { WorkerPictureDecoder } from '../data/images/picture-decoder.ts';
import { PublicImages } from '../data/images/public-images.ts';
import { StoreRepository } from '../data/store-repository.ts';
import { ZvPhotoScope } from '../design/photos/photo-scope.tsx';
import { ZvToastHost } from '../design/toasts/ready-toast-host.testing.ts';
import type { Product } from '../domain/product.ts';
import { Order } from '../features/orders/order.ts';
import { createBrowserTestPlatform } from '../platform/browser-test-platform.testing.ts';
import type { HttpRequest, HttpResponse } from '../platform/platform.ts';
import { renderPage } from '../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../toolkit/test-device.testing.ts';
import '../design/theme/theme.css';

export interface Known {
  readonly hub: AppState;
  readonly product: Product;
  readonly order: Order;
  readonly conversation: number;
}

export type InterruptedShop = Awaited<ReturnType<typeof openInterruptedShop>>;

/** The whole application on a phone whose network and clock the test holds. */
export async function openInterruptedShop() {
  const phone = await createBrowserTestPlatform({ account: 101, shop: 'own' });
  const clock = new FakeClock(Date.now());
  const line = { isBusy: false, underWay: 0 };
  const send = async (request: HttpRequest): Promise<HttpResponse> => {
    const isShop = request.url.startsWith(`https://${buildSettings.storeHost}`);
    line.underWay++;
    try {
      const response = await phone.platform.http.send(request);
      // A busy shop still receives the request and acts on it; only the status of its answer is
      // replaced.
      return line.isBusy && isShop ? { ...response, status: 503 } : response;
    } finally {
      // Done in `finally`, so that a request that throws is no longer counted either: a count
      // stuck above zero would keep `pass` waiting forever.
      line.underWay--;
    }
  };
  // The application gets a copy of the platform with the counting `send` in it; `phone` itself
  // keeps the plain one.
  const platform = { ...phone.platform, http: { ...phone.platform.http, send } };
  const hub = new WholeAppState(new StoreRepository(platform, clock), { platform, clock });
  const images = new PublicImages(platform, new WorkerPictureDecoder(), clock);
  onTestFinished(() => {
    hub.repository.dispose();
    phone.dispose();
  });
  await hub.initialize();
  const { stack, screen } = await renderPage(null, new TestDevice({ reducedMotion: true }), (pages) => (
    <TestHub hub={hub}>
      <ZvPhotoScope
        images={images}
        channels={platform.channels}
        clock={clock}
        reconnect={hub.reconnectRevision}
      >
        <ZvToastHost>{pages}</ZvToastHost>
      </ZvPhotoScope>
    </TestHub>
  ));
  const [product] = hub.products;
  const { items } = await hub.auth.orders(1);
  const order = objectList(items)
    .map((item) => new Order(item))
    .find(({ payment }) => payment.supported);
  if (!product || !order) throw new Error('The sample shop is empty');
  hub.addToComparison(product);
  hub.setQuantity(product, 1);
  const tickets = objectList((await hub.auth.request('GET', '/account/messages?page=1')).items);
  // In the others the staff answers or closes while the shopper reads, at a moment of its own.
  const ticket = tickets.find(({ unread_count: unread }) => unread === 0);
  const known: Known = { hub, product, order, conversation: intValue(ticket?.id) };
  /** Lets time pass in which the shop has its answers ready at once. */
  const pass = async (ms: number, step = 500) => {
    // `pass(1200)` moves the clock by 500, 500 and 200. Before each move, three ticks of real time
    // in a row must find no request under way; a tick that finds one starts the count again from
    // 0.
    for (let left = ms; left > 0; left -= step) {
      for (let quiet = 0; quiet < 3; quiet = line.underWay > 0 ? 0 : quiet + 1) await tick();
      await clock.advance(Math.min(step, left));
    }
  };
  return { phone, stack, screen, clock, line, known, pass };
}

/** Lets the browser do what is due. */
export const tick = () => new Promise((resolve) => setTimeout(resolve, 4));
