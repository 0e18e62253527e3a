/*
 * Drives the session from both sides: `ask` plays the phone's channel calls, while `run` sends a
 * command as the outside program would. Before each test a new root scene gets a hub with a small
 * catalog, and a door without a network takes the server's place. The handler that `listen`
 * registers is caught in `ask`, and the function that stops it in `leave`. A test fills `found` to
 * decide what the catalog answers.
 */
import { beforeEach, expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import type { HostValue } from '../../platform/platform.ts';
import type { Handler } from '../../platform/port-channels.ts';
import { AutomationSession } from './automation-session.ts';
import { RootScene } from './root-scene.testing.ts';

/** A door that opens without a network. */
class OpenServer {
  private readonly _onRevoked: () => void;

  /**
   * Of what the session passes in, only the callback for the end is kept: commands reach the
   * session directly through `run`.
   */
  constructor(_: unknown, onRevoked: () => void) {
    this._onRevoked = onRevoked;
  }

  async enable(): Promise<number> {
    return 4711;
  }

  /**
   * Has to report the end itself, because the session lowers its flags in that callback and not in
   * its own `disable`.
   */
  async disable(): Promise<void> {
    this._onRevoked();
  }
}

let scene: RootScene;
let session: AutomationSession;
let ask: Handler;
let leave: () => void;
/** What the catalog finds. */
let found: Product[];

beforeEach(async () => {
  scene = await new RootScene().open();
  found = [];
  Object.assign(scene.hub, {
    settings: { welcomed: false },
    offline: false,
    repository: { products: async () => ({ products: found }) },
    // Reads `found` at the time of the call, so a test may put another array there after the scene
    // was built.
    loadProduct: async (id: number) => found.find((product) => product.id === id),
  });
  session = new AutomationSession(scene.root, OpenServer as never);
  leave = session.listen({
    handle: (_, handler) => {
      ask = handler as Handler;
      return () => undefined;
    },
  });
});

const enable = (argument: HostValue = { token: 'a'.repeat(64) }) => ask('enable', argument);
const run = (method: string, params: JsonObject = {}) => session.command(method, params);

test('without a session nothing is done; the phone opens and ends one', async () => {
  await expect(run('getState')).rejects.toThrow('Session inactive');
  // The token is a number here, which is refused before the server is asked for a port.
  await expect(enable({ token: 1 })).rejects.toThrow('Invalid session');
  await expect(ask('other', null)).rejects.toThrow('No handler');
  expect(await enable()).toBe(4711);
  expect(await run('getState')).toEqual({
    screen: 'welcome',
    themePreview: 'system',
    detailOpen: false,
    catalogItemsLoaded: 0,
    offline: false,
    loading: false,
  });
  expect(await ask('disable', null)).toBeNull();
  await expect(run('getState')).rejects.toThrow('Session inactive');
  leave();
  // The channel of this test removes nothing when stopped, so the handler can still be called. It
  // gets as far as the check after the server has opened, ends the session again and throws.
  await expect(enable()).rejects.toThrow('App closed');
  expect(session.active).toBe(false);
});

test('a new shopper is led to the cart and sees another look, until the session ends', async () => {
  await enable();
  // Puts a page above the tabs. With it left open the report would say `detailOpen: true`.
  void scene.root.navigator.open({ view: () => null });
  expect(await run('navigate', { screen: 'cart' })).toMatchObject({ screen: 'cart', detailOpen: false });
  expect(await run('themePreview', { mode: 'dark' })).toMatchObject({ themePreview: 'dark' });
  const { appearance } = scene.root;
  const brightness = () => appearance.themeOn({ dark: false }).brightness;
  // The preview changes what is drawn, while the effective mode stays at 'system'.
  expect([session.navigated, brightness(), appearance.effectiveMode]).toEqual([true, 'dark', 'system']);
  await session.disable();
  expect([session.navigated, brightness()]).toEqual([false, 'light']);
});

test.each<[string, JsonObject, string]>([
  ['navigate', { screen: 'settings' }, 'Unsupported screen'],
  ['search', { query: '   ' }, 'Invalid search'],
  ['search', { query: 'a'.repeat(97) }, 'Invalid search'],
  ['openProduct', { sku: 'a b' }, 'Invalid product code'],
  ['openProduct', { sku: 'NONE' }, 'Exact product unavailable'],
  ['themePreview', { mode: 'blue' }, 'Unsupported theme'],
  ['reload', {}, 'Unsupported command'],
])('%s with %j is refused', async (method, params, reason) => {
  await enable();
  await expect(run(method, params)).rejects.toThrow(reason);
  // A refusal must come before any page is opened, also for 'NONE', which is well formed and fails
  // only after the catalog was asked.
  expect(scene.pages).toEqual([]);
});

test('a search takes 96 characters; one that outlasts its session fails', async () => {
  await enable();
  // One space and 95 letters make 96, the longest query allowed. The length counts before
  // trimming, so the hub is asked for 95 letters.
  expect(await run('search', { query: ` ${'a'.repeat(95)}` })).toMatchObject({ screen: 'explore' });
  expect(scene.hub.queries.at(-1)?.search).toBe('a'.repeat(95));
  const shop = Promise.withResolvers<void>();
  scene.hub.refresh = () => shop.promise;
  const late = run('search', { query: 'led' });
  // Attached before the session ends, so that the rejection finds a handler as soon as it comes.
  const outcome = expect(late).rejects.toThrow('Session ended');
  await session.disable();
  // With a second session open, the active flag is true again. The old search can only fail
  // because the count of ended sessions has risen.
  await enable();
  shop.resolve();
  await outcome;
});

test('a product opens by its exact code, when no other has it', async () => {
  await enable();
  found = [new Product({ id: 1, sku: 'A-1' }), new Product({ id: 2, sku: 'A-10' })];
  await run('openProduct', { sku: 'A-1' });
  await settle();
  expect(scene.pages).toMatchObject([{ kind: 'product', products: [{ id: 1 }], initialIndex: 0 }]);
  // Two products now carry the code 'A-1', and an ambiguous code opens neither.
  found.push(new Product({ id: 3, sku: 'A-1' }));
  await expect(run('openProduct', { sku: 'A-1' })).rejects.toThrow('Exact product unavailable');
});
