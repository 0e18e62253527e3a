/*
 * Compares what pages say after an interruption with what they say without one. Two tables
 * describe how to open the pages, `entriesOf` turns them into named openers, `shown` reads the
 * topmost page as text, and `rested` waits until that text settles. The first test records the
 * usual text of each page, then, for each interruption, stacks all pages, lets the trouble begin
 * and end, and reads the stack from the top down. The second signs the shopper out and checks
 * which pages then refuse to show anything.
 */
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { accountPages, type Page, type PageKind, type PageOf } from '../app-state/page.ts';
import { Pages } from '../app-state/pages.ts';
import { Uri } from '../base/uri.ts';
import { StoreLink } from '../domain/store-link.ts';
import { AddressMapConfig } from '../features/addresses/address-map-config.ts';
import { MessageThreadScreen } from '../features/messages/view/message-thread-screen.tsx';
import { ProductStory } from '../features/stories/product-story.ts';
import type { StackRoute } from '../toolkit/pages/stack-route.ts';
import {
  type Known,
  openInterruptedShop,
  type InterruptedShop as Shop,
  tick,
} from './interrupted-shop.testing.tsx';
import { routeOfPage } from './pages.tsx';

const nothing = () => undefined;

/** One page of each kind, as a shopper opens it. A text says why there is nothing to interrupt. */
const pages: { readonly [Kind in PageKind]: string | ((known: Known) => Omit<PageOf<Kind>, 'kind'>) } = {
  product: ({ product }) => ({ products: [product] }),
  gallery: ({ product, hub }) => ({
    product,
    initialIndex: 0,
    photoOwner: product.id,
    currentProduct: () => product,
    productFor: nothing,
    photoStage: (image) => hub.photoStage(product, image),
    reloadPhotos: async () => undefined,
    openResource: async () => undefined,
  }),
  storeLink: ({ product }) => ({ link: StoreLink.parse(product.link) as StoreLink }),
  categories: () => ({ onChoose: nothing }),
  filters: () => ({ onApply: nothing }),
  stories: ({ hub }) => ({
    stories: ProductStory.fromFeed(hub.bootstrap.carousels, { now: hub.auth.shopClock.now() }),
    index: 0,
    openProduct: async () => nothing,
    clock: hub.auth.shopClock,
  }),
  comparison: () => ({}),
  rates: () => ({}),
  businessInfo: () => ({ section: 'contact' }),
  settings: () => ({}),
  network: () => ({}),
  pairing: () => ({}),
  login: () => ({ replacing: true }),
  phoneVerification: () => ({}),
  phoneAccountSignIn: 'asks for a code',
  accountMerge: () => ({}),
  profile: () => ({}),
  sessions: () => ({}),
  addresses: () => ({ section: 'billing' }),
  addressChoice: ({ hub }) => ({ addressMap: AddressMapConfig.fromJson(hub.bootstrap.address_map) }),
  addressLocation: ({ hub }) => ({
    addressMap: AddressMapConfig.fromJson(hub.bootstrap.address_map),
    initial: undefined,
  }),
  reference: () => ({ uri: Uri.https('docs.reference.example', '/camera/guide.pdf'), title: 'مرجع' }),
  orders: () => ({}),
  order: ({ order, hub }) => ({ order, sessionId: hub.auth.sessionIdentity }),
  linkedOrder: ({ order }) => ({ orderId: order.id }),
  checkout: () => ({}),
  payment: ({ order }) => ({ order }),
  notifications: () => ({}),
  messages: () => ({}),
  requestForm: () => ({ form: 'pcb' }),
  requestHistory: () => ({}),
  transfers: () => ({}),
  update: ({ hub }) => ({ controller: undefined, manifestUri: hub.directUpdateConfiguration.manifest }),
};

/** The pages of a feature that only the feature itself opens. */
const innerPages: Readonly<Record<string, (known: Known) => ReactNode>> = {
  conversation: ({ conversation }) => <MessageThreadScreen threadId={conversation} />,
  'new message': () => <MessageThreadScreen />,
};

/**
 * Kinds come first, inner pages after them; a kind described by a text gives no entry. A
 * description is made only when `open` is called, and anew each time, so a page opened twice never
 * shares one.
 */
function entriesOf({ stack, known }: Shop): { readonly name: string; readonly open: () => StackRoute }[] {
  const opener = new Pages(stack, routeOfPage);
  const own = (Object.keys(pages) as PageKind[]).flatMap((kind) => {
    const make = pages[kind];
    // Each description goes with its kind, which the compiler can't follow through a union.
    return typeof make === 'string'
      ? []
      : [{ name: kind, open: () => opener.open({ kind, ...make(known) } as Page) }];
  });
  const inner = Object.entries(innerPages).map(([name, view]) => ({
    name,
    open: () => stack.open({ view: () => view(known) }),
  }));
  return [...own, ...inner];
}

/** All that the topmost page says and offers. */
function shown(): string {
  // Inert layers are passed over, and the last of the others in the document counts as the
  // topmost. Without a layer the result is blank, which `rested` never takes as settled.
  const layer = [...document.querySelectorAll<HTMLElement>('[data-kind]:not([inert])')].at(-1);
  const controls = [...(layer?.querySelectorAll<HTMLInputElement>('button, input, textarea, select') ?? [])];
  // What a field holds, whether it is ticked and whether it is disabled are not part of the text
  // content, so each control adds a line of its own: a disabled button named "Save" gives
  // `Save,,,true`.
  return [
    layer?.textContent.replace(/\s+/g, ' ') ?? '',
    ...controls.map(({ ariaLabel, textContent, value, checked, disabled }) =>
      [ariaLabel || textContent, value, checked, disabled].join(),
    ),
  ].join('\n');
}

/** What is shown once it no longer changes. */
async function rested({ pass }: Shop): Promise<string> {
  let text = '';
  // A text counts as settled once three rounds in a row have repeated it, so the earliest result
  // comes after four rounds, or 2 s of the fake clock. After 60 rounds, or 30 s, the latest text
  // is returned even if it still changes.
  for (let same = 0, rounds = 0; same < 3 && rounds < 60; rounds++) {
    await pass(500);
    const now = shown();
    same = now === text && now.trim() !== '' ? same + 1 : 0;
    text = now;
  }
  return text;
}

interface Interruption {
  readonly name: string;
  readonly begin: (shop: Shop) => unknown;
  readonly end: (shop: Shop) => unknown;
  /** In milliseconds; so soon after its end everything is there. */
  readonly heals: number;
  /** The pages were there before. */
  readonly isLater?: boolean;
}

const offline = ({ phone }: Shop) => phone.host.network.setOnline(false);
const online = ({ phone }: Shop) => phone.host.network.setOnline(true);

const withoutNetwork = (name: string, seconds: number): Interruption => ({
  name: `${name} without a network`,
  begin: offline,
  end: async (shop) => {
    // Advances in one go, not through `pass`, so nothing waits here for requests to settle; 20
    // becomes 20,000 ms.
    await shop.clock.advance(seconds * 1000);
    await online(shop);
  },
  heals: 10_000,
});

const interruptions: readonly Interruption[] = [
  withoutNetwork('2 s', 2),
  withoutNetwork('20 s', 20),
  withoutNetwork('5 min', 300),
  {
    name: 'a shop that is busy for 20 s',
    // `send` reads the flag when an answer arrives, so a request already under way at this moment
    // is answered with 503 as well.
    begin: ({ line }) => {
      line.isBusy = true;
    },
    end: async ({ line, clock }) => {
      await clock.advance(20_000);
      line.isBusy = false;
    },
    heals: 10_000,
  },
  {
    name: 'an hour in the pocket, and a network that comes late',
    begin: async (shop) => {
      const { hub } = shop.known;
      hub.lifecycle(false);
      await offline(shop);
      // The phone sleeps: only its wall clock goes on.
      shop.clock.setWallClock(shop.clock.now() + 3_600_000);
    },
    // The application is told of its return 5 s before the network is back, so whatever it asks
    // for at once still fails and has to be asked for again.
    end: async (shop) => {
      shop.known.hub.lifecycle(true);
      await shop.pass(5000);
      await online(shop);
    },
    heals: 10_000,
    isLater: true,
  },
];

test('after an interruption every page says and offers what it does without one', async () => {
  const shop = await openInterruptedShop();
  const { stack, known, pass } = shop;
  // A bank that was lost never comes back by itself: something may have been paid there.
  const entries = entriesOf(shop).filter(({ name }) => name !== 'payment');
  // Opens a page alone on top, reads it at rest and takes it away again, which leaves the stack as
  // it was.
  const openAnew = async (open: () => StackRoute) => {
    open();
    const text = await rested(shop);
    stack.pop();
    return text;
  };
  // Filled before the first interruption, since everything later is measured against it.
  const usual = new Map<string, string>();
  for (const { name, open } of entries) usual.set(name, await openAnew(open));

  const differing: string[] = [];
  // Normally the trouble begins first, and the pages are opened into it, 1 ms of the clock apart.
  // With `isLater` each page first gets 1 s with a working network, and the trouble begins only
  // when all of them lie on the stack.
  for (const { name: interruption, begin, end, heals, isLater } of interruptions) {
    if (!isLater) await begin(shop);
    const routes = [];
    for (const { open } of entries) {
      routes.push(open());
      await pass(isLater ? 1000 : 1);
    }
    if (isLater) await begin(shop);
    await end(shop);
    await pass(heals);
    // From the top down, because `shown` sees only the topmost page and each `pop` uncovers the
    // next. The entries are numbered before they are reversed, so `at` still finds the right
    // route.
    for (const [at, { name, open }] of [...entries.entries()].toReversed()) {
      // A link gives way to its page.
      const isThere = routes[at]?.isActive || name === 'storeLink';
      await tick();
      const looksUsual = () => shown() === usual.get(name);
      // A document comes in the browser's own time, which a busy machine stretches.
      if (isThere && name === 'reference')
        await vi.waitUntil(looksUsual, { timeout: 30_000 }).catch(() => undefined);
      const isUsual = looksUsual();
      // A page that looks as usual once `heals` is over is not waited for. Any other is read at
      // rest, so that one still loading is judged by what it ends up showing.
      const text = !isThere ? 'has left' : isUsual ? shown() : await rested(shop);
      // A page that has left is no longer on the stack; a `pop` for it would remove the page
      // beneath, which has yet to be compared.
      if (isThere) stack.pop();
      // The shop itself may have changed.
      if (isUsual || text === usual.get(name) || text === (await openAnew(open))) continue;
      // Collected instead of thrown, so that one run names all pages that differ, under every
      // interruption.
      differing.push(`${name} after ${interruption}: ${text}`);
    }
    stack.popToFirst();
  }
  // No interruption may cost the shopper the session either.
  expect(known.hub.auth.hasAccount).toBe(true);
  expect(differing).toEqual([]);
}, 600_000);

test('once the shopper has signed out, the pages of an account stay closed, and only they', async () => {
  const shop = await openInterruptedShop();
  const entries = entriesOf(shop);
  await shop.known.hub.auth.logout();
  const closed: string[] = [];
  for (const { name, open } of entries) {
    open();
    // The phrase says that the session has ended; a page that shows it counts as closed.
    if ((await rested(shop)).includes('نشست شما پایان یافته است')) closed.push(name);
    shop.stack.popToFirst();
  }
  // Equality works both ways: an account page that stays open fails the test, and so does an open
  // page that closes. Both sides are sorted, since the order of opening does not matter.
  expect(closed.toSorted()).toEqual([...accountPages, ...Object.keys(innerPages)].toSorted());
}, 120_000);
