/*
 * Sets up a started application over a sample shop and a fake clock, for tests that need no drawn
 * views. A scene comes from open, which waits for the hub to initialize, and is given back with
 * close. Tests act through the hub, the page context or the toasts, and until moves the fake clock
 * so that delayed work gets its turn. What came of it is read from the toast presenter's present
 * card and from the hub's cart lines.
 */
import { expect } from 'vitest';
import { shopNames } from '../../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../../host/test-platform.testing.ts';
import type { SampleShop } from '../../../../sample-shop/server.ts';
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { Pages } from '../../../app-state/pages.ts';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import type { FakeClock } from '../../../base/fake-clock.testing.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { plainLook } from '../../../design/theme/plain-look.testing.ts';
import { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import type { Product } from '../../../domain/product.ts';
import { routeOfPage } from '../../../screens/pages.tsx';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/**
 * signIn takes the first of these numbers unless it is given another.
 */
export const shoppers = ['+989120000001', '+989120000003'] as const;

/** A shopper with the started application before her, but for what is drawn. The sample shop is real. */
export class ShopperScene {
  readonly phone: TestPlatform;
  readonly hub: AppState;
  readonly stack = new PageStackController({ name: '/', view: () => 'store' });
  readonly toasts: ToastPresenter;
  readonly context: PageContext;
  private readonly _sample: SampleShop;
  private readonly _clock: FakeClock;

  /**
   * The hub is built here but not yet initialized, so the constructor is private and open is the
   * way to a usable scene.
   */
  private constructor(sample: SampleShop, clock: FakeClock) {
    this._sample = sample;
    this._clock = clock;
    this.phone = createTestPlatform({ names: shopNames(sample.port) });
    const { platform } = this.phone;
    this.hub = new WholeAppState(new StoreRepository(platform, clock), { platform, clock });
    const { stack } = this;
    this.toasts = new ToastPresenter(new ZvNativeFeedback(undefined, () => plainLook), undefined, clock);
    const page = { mounted: true, isCurrent: true, stack, toasts: this.toasts, device: undefined };
    const pages = new Pages(stack, routeOfPage);
    // A root context has itself as its root, which an object literal cannot express. The undefined
    // holds the place until Object.assign below puts the object into itself.
    const root: PageContext = { ...page, pages, root: undefined as never };
    this.context = {
      ...page,
      // Replaces the fixed value spread from page. It is asked anew at each reading, so the page
      // stops being current once the stack has something to pop, while the root stays current.
      get isCurrent() {
        return !stack.canPop;
      },
      pages,
      root: Object.assign(root, { root }),
    };
  }

  static async open(sample: SampleShop, clock: FakeClock): Promise<ShopperScene> {
    const scene = new ShopperScene(sample, clock);
    await scene.hub.initialize();
    return scene;
  }

  async close(): Promise<void> {
    // The shop was handed in and is not closed here, so faults set during one scene would
    // otherwise still be in force for the next one that uses it.
    this._sample.shop.faults.clear();
    this.hub.repository.dispose();
    await this.phone.dispose();
  }

  async signIn(shopper: string = shoppers[0]): Promise<void> {
    const { auth } = this.hub;
    expect(await auth.requestOtp(shopper, false)).toBe(true);
    // The shop keeps the last text message for each number, and the code is read from there, so
    // requestOtp has to come first.
    const code = this._sample.shop.textMessages.last.get(shopper)?.code ?? '';
    expect(await auth.verifyOtp(code)).toBe(true);
  }

  /** Lets the application live until something is so. */
  async until(isSo: () => boolean): Promise<void> {
    // The condition is asked before each step, so one that already holds costs no time. At most
    // 200 steps of 50 are made, 10,000 on the fake clock, and then the check below fails the test.
    for (let turn = 0; turn < 200 && !isSo(); turn++) await this._clock.advance(50);
    expect(isSo()).toBe(true);
  }

  /** The message on the screen: its kind, its text, and the words on its button. */
  get told() {
    // Undefined without a card; the third entry is undefined if the card has no button.
    const { card } = this.toasts;
    return card && [card.kind, card.text, card.action?.label];
  }

  /** Something has come to an end, and the shopper reads how. */
  get isTold(): boolean {
    const { card } = this.toasts;
    // A loading card means that the work still goes on, so it does not count as an answer.
    return card !== undefined && card.kind !== 'loading';
  }

  /** The shopper presses the button of the message. */
  press(): void {
    const { card } = this.toasts;
    // Without a card nothing is pressed and nothing fails, so a test has to check for the message
    // itself.
    if (card) this.toasts.act(card);
  }

  quantity({ id }: Product): number | undefined {
    return this.hub.cartLines.get(id)?.quantity;
  }

  buyable(count: number): Product[] {
    const products = this.hub.products.filter((product) => product.purchasable).slice(0, count);
    // Fails here, and not later in a confusing place, if the hub has fewer purchasable products
    // than the test needs.
    expect(products).toHaveLength(count);
    return products;
  }
}
