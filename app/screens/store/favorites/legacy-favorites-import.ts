import type { AppState } from '../../../app-state/app-state.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';

/** Takes the favourites that this phone kept by itself into the shopper's account, if she agrees. */
export class LegacyFavoritesImport {
  readonly isRunning = new ValueNotifier(false);
  private readonly _hub: Pick<AppState, 'auth' | 'importLegacyFavorites'>;

  constructor(hub: Pick<AppState, 'auth' | 'importLegacyFavorites'>) {
    this._hub = hub;
  }

  /** `ask` puts the question; a shopper who has changed accounts meanwhile has not been asked. */
  async run(context: ViewContext, ask: () => Promise<boolean | undefined>): Promise<void> {
    const { auth } = this._hub;
    if (this.isRunning.value || !auth.hasAccount) return;
    const owner = auth.sessionIdentity;
    const isWanted = () => context.mounted && auth.sessionIdentity === owner;
    if ((await ask()) !== true || !isWanted() || this.isRunning.value) return;
    this.isRunning.value = true;
    const toast = ZvToast.show(context, 'در حال ذخیره علاقه‌های قبلی…', {
      kind: 'loading',
      key: 'favorite-save',
    });
    const isSaved = await this._hub.importLegacyFavorites().catch(() => undefined);
    this.isRunning.value = false;
    if (!isWanted()) toast?.dismiss();
    else if (isSaved) toast?.update('علاقه‌های قبلی در حساب شما ذخیره شدند.', 'success');
    else if (isSaved === false) toast?.update('افزودن علاقه‌های قبلی در انتظار همگام‌سازی است.', 'info');
    else toast?.update('افزودن علاقه‌های قبلی کامل نشد. دوباره تلاش کنید.', 'warning');
  }
}
