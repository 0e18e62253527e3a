import type { ThemeMode, ZvAppearance } from '../../design/theme/appearance.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { Channels } from '../../platform/platform.ts';

/** Lets the application's icon on the phone follow the look that the shopper chose. */
export class LauncherAppearance {
  private readonly _appearance: ZvAppearance;
  private readonly _channels: Pick<Channels, 'invoke'>;
  private _sent: ThemeMode | undefined;

  constructor(appearance: ZvAppearance, channels: Pick<Channels, 'invoke'>) {
    this._appearance = appearance;
    this._channels = channels;
  }

  readonly sync = async (): Promise<void> => {
    const mode = this._appearance.effectiveMode;
    if (mode === this._sent) return;
    this._sent = mode;
    const isDone = await askPhone(this._channels, 'zelvora/platform', 'setLauncherAppearance', mode);
    // The next change of the look tries again.
    if (isDone !== true && this._sent === mode) this._sent = undefined;
  };
}
