import type { AppState } from '../../../app-state/app-state.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';

/** Whether the page in sight is one for shopping: only there order notices are offered. */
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

  shopping({ tab, watchedPage }: Pick<AppState, 'tab' | 'watchedPage'>): boolean {
    const { value: top } = this.top;
    if (top.kind !== 'page' || !top.isCurrent) return false;
    if (top.isFirst) return tab !== StoreTab.account;
    return top.name?.startsWith('/product/') ?? watchedPage !== undefined;
  }

  dispose(): void {
    this._disposed = true;
    this._stop();
    this.top.dispose();
  }
}
