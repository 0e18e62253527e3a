/*
 * Drives the pairing page and its entry tile through rendered controls, with an in-memory peer in
 * place of a real socket. `open` wires a test device, that peer and a small hub together, and
 * hands back what the tests watch: the joined URLs, the frames the peer heard and the pages asked
 * for. Frames travel as JSON text both ways, so the session behind the page has to pass the key
 * check before a proposal or product can go through.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { JsonObject } from '../../../base/json.ts';
import { Product } from '../../../domain/product.ts';
import type { HostSocket } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { PublicSession } from '../public-session.ts';
import { PairingScreen } from './pairing-screen.tsx';
import { PublicSessionTile } from './public-session-tile.tsx';
import '../../../design/theme/theme.css';

/**
 * Sixteen digits twice give the 32 characters of 0–9 and a–f that `PairingState.start` demands.
 */
const key = '0123456789abcdef'.repeat(2);

/** The other application, which knows the key and says what the test says. */
class KnowingPeer implements Omit<HostSocket, 'abort'> {
  readonly protocol = '';
  readonly closeCode = undefined;
  readonly heard: JsonObject[] = [];
  private readonly _said: string[] = [];
  /**
   * Does nothing until the reader first waits; a message said before that simply stays in the
   * queue.
   */
  private _wake = () => {};

  readonly messages = async function* (this: KnowingPeer) {
    for (;;) {
      // `splice(0)` empties the queue as it hands the messages over, so none is delivered twice.
      yield* this._said.splice(0);
      await new Promise<void>((resolve) => (this._wake = resolve));
    }
  }.call(this);

  say(message: JsonObject): void {
    this._said.push(JSON.stringify(message));
    this._wake();
  }

  send(message: string): void {
    // `event` and `nonce` are taken off, so that `heard` can be compared without values that
    // change by session.
    const { event, nonce, ...rest } = JSON.parse(message) as JsonObject;
    // The proof covers both nonces and the role `peer`, so it has to be made anew for each
    // challenge.
    const own = 'n'.repeat(32);
    if (event === 'challenge')
      this.say({ nonce: own, proof: PublicSession.proof(key, 'peer', String(nonce), own) });
    else this.heard.push(rest);
  }

  close(): void {}
}

async function open(view = <PairingScreen />) {
  const device = new TestDevice();
  const peer = new KnowingPeer();
  const joined: string[] = [];
  const platform = {
    device,
    sockets: {
      connect: async ({ url }: { url: string }) => {
        joined.push(url);
        return peer;
      },
    },
  };
  const hub = Object.assign(new ChangeNotifier(), {
    platform,
    clientSupport: Object.assign(new ChangeNotifier(), { blocksStore: false }),
    knownProducts: new Map([[7, new Product({ id: 7, name: 'برد ESP32', sku: 'ESP-7' })]]),
    productRemoved: () => false,
  });
  const pages: Page[] = [];
  const routeOf = (page: Page) => {
    // Records the page asked for and shows an empty view instead of it.
    pages.push(page);
    return { view: () => null };
  };
  const { screen } = await renderPage(view, device, (stack) => (
    <TestHub hub={hub as unknown as AppState} routeOf={routeOf}>
      {stack}
    </TestHub>
  ));
  const button = (name: string | RegExp) => screen.getByRole('button', { name });
  return { screen, button, peer, joined, hub, pages };
}

test('the shopper goes to the other application, confirms its proposal and sends a product', async () => {
  const { screen, button, peer, joined } = await open();
  const port = screen.getByLabelText('درگاه محلی');
  // Hosting is the first choice, and a host has no port to type.
  await expect.element(port).not.toBeInTheDocument();
  await screen.getByText('اتصال به میزبان', { exact: true }).click();
  // Persian digits become Latin and the letter is dropped: ۴۰a۰۰ ends as 4000.
  await port.fill('۴۰a۰۰');
  await expect.element(port).toHaveValue('4000');
  const field = screen.getByLabelText('کلید موقت برنامهٔ مقابل');
  await expect.element(field).toHaveAttribute('type', 'password');
  // With the space this is 33 characters; were it kept, the limit of 32 would cut off the last
  // digit of the key.
  await field.fill(` ${key}`);
  await screen.getByRole('switch', { name: 'اجازهٔ پیشنهاد تنظیمات' }).click();
  await button('شروع نشست').click();
  await expect.element(screen.getByText('اتصال تأیید شد')).toBeVisible();
  expect(joined).toEqual(['ws://127.0.0.1:4000/zelvora/product']);

  peer.say({ id: 1, op: 'set', key: 'audio', value: true });
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent('پیشنهاد برنامهٔ مقابل برای «صدای لمس»فعال شود؟');
  await button('رد درخواست').click();
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument();

  await button('ارسال پیوند کالا').click();
  await expect.element(screen.getByText('پیوند برای ارسال به برنامهٔ مقابل ثبت شد.')).toBeVisible();
  // The first frame heard came before the answer to the proposal and is left out here.
  expect(peer.heard.slice(1)).toEqual([
    { id: 1, status: 'declined' },
    { product_id: '7', url: 'https://app.zelvora.example/product/id/7/' },
  ]);

  await button('قطع اتصال').click();
  await expect.element(screen.getByText('نشست بسته شد.', { exact: false })).toBeVisible();
  // The key was cleared when the session started, and the permission when it closed.
  await expect.element(field).toHaveValue('');
  await expect.element(screen.getByRole('switch')).not.toBeChecked();
});

test('the way there is closed while the store is', async () => {
  const { hub, pages, button } = await open(<PublicSessionTile />);
  // No listener needs to be told, because the tile reads the flag at the press.
  hub.clientSupport.blocksStore = true;
  await button(/^اتصال به برنامه‌های دیگر/).click();
  expect(pages).toEqual([]);
  hub.clientSupport.blocksStore = false;
  await button(/^اتصال به برنامه‌های دیگر/).click();
  expect(pages).toEqual([{ kind: 'pairing' }]);
});
