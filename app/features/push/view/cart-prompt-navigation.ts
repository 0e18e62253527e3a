import type { AppState } from '../../../app-state/app-state.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';

/** Knows which page the shopper sees, and whether it is her cart. */
export class CartPromptNavigation {
  /** Follows the stack one frame later, so that pages which come and go at once are no news. */
  readonly top: ValueNotifier<StackRoute>;
  private _latest: StackRoute;
  private _disposed = false;
  private readonly _stop: () => void;

  constructor(navigator: PageStackController) {
    this._latest = navigator.top;
    this.top = new ValueNotifier(navigator.top);
    this._stop = navigator.observe(this);
  }

  topChanged(top: StackRoute): void {
    this._latest = top;
    afterFrame(() => {
      if (!this._disposed && this._latest === top) this.top.value = top;
    });
  }

  /** She looks at what she wants to buy. Anywhere else the offer would come between her finger and a product. */
  shopping({ tab }: Pick<AppState, 'tab'>): boolean {
    const { value: top } = this.top;
    return top.isFirst && top.isCurrent && tab === StoreTab.cart;
  }

  dispose(): void {
    this._disposed = true;
    this._stop();
    this.top.dispose();
  }
}
