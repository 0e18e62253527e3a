import { ChangeNotifier } from '../../base/change-notifier.ts';
import { isJsonObject } from '../../base/json.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { PhoneCallOn } from '../../platform/phone-methods.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';

/** What the shopper is asked and told on the way. */
export interface ReceiverTalk {
  /** The setting is still on screen. */
  readonly mounted: boolean;
  /** The name of the package that shall hear; nothing when she has thought better of it. */
  askPackage(): Promise<string | undefined>;
  /** Whether this application really shall hear of everything that she opens. */
  confirm(packageName: string): Promise<boolean | undefined>;
  tell(text: string, kind: 'warning' | 'error'): void;
}

/** Names the one application on the phone that hears of every product opened. The phone has the last word on it. */
export class ProductEventSettingsState extends ChangeNotifier {
  private readonly _channels: Channels;
  private _target: string | undefined;
  private _busy = true;

  constructor(channels: Channels) {
    super();
    this._channels = channels;
  }

  /** The package that hears. */
  get target(): string | undefined {
    return this._target;
  }

  get busy(): boolean {
    return this._busy;
  }

  async refresh(): Promise<void> {
    const target = await this._invoke('productEventTarget');
    this._target = typeof target === 'string' ? target : undefined;
    this._busy = false;
    this.notifyListeners();
  }

  /** Ends the present choice, or makes one. */
  async edit(talk: ReceiverTalk): Promise<void> {
    if (this._busy) return;
    this._busy = true;
    this.notifyListeners();
    try {
      if (this._target === undefined) await this._choose(talk);
      else if ((await this._invoke('setProductTarget')) !== true) {
        talk.tell('قطع اتصال انجام نشد.', 'error');
      }
    } finally {
      if (talk.mounted) await this.refresh();
    }
  }

  private async _choose(talk: ReceiverTalk): Promise<void> {
    const name = await talk.askPackage();
    if (name === undefined) return;
    const found = await this._invoke('inspectProductTarget', { package: name });
    if (!talk.mounted) return;
    const identity = isJsonObject(found) && found.package === name ? found.identity : undefined;
    if (typeof identity !== 'string' || identity === '') {
      talk.tell('برنامه‌ای با این شناسه پیدا نشد یا قابل تأیید نیست.', 'warning');
      return;
    }
    if ((await talk.confirm(name)) !== true) return;
    if ((await this._invoke('setProductTarget', { package: name, identity })) !== true) {
      talk.tell('برنامه دوباره تأیید نشد. ارسال فعال نشد.', 'warning');
    }
  }

  private _invoke(...call: PhoneCallOn<'zelvora/platform'>): Promise<HostValue | undefined> {
    return askPhone(this._channels, 'zelvora/platform', ...call);
  }
}
