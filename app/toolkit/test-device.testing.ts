/*
 * Stands in for the phone while views are tested, and keeps everything in plain fields. A test
 * drives it through the `state` setter, `change` and `back`; the first two give notice to the
 * listeners after the new value is in place. What a view asks for is only recorded, without a
 * notice, so a test reads `clipboard`, `shared`, `opened`, `cues` and `closed` after the act.
 */
import { ChangeNotifier } from '../base/change-notifier.ts';
import type { ApplicationState, Device, DeviceSettings, SharedFile } from '../platform/platform.ts';

type Shared = { text?: string; subject?: string; file?: SharedFile };

/** A device in memory, for tests of views: the test sets what the phone would tell, and reads what it was asked. */
export class TestDevice extends ChangeNotifier implements Device {
  clipboard: string | undefined;
  /** Makes the clipboard refuse. */
  refusesClipboard = false;
  closed = false;
  readonly shared: Shared[] = [];
  readonly opened: string[] = [];
  readonly cues: string[] = [];
  private _state: ApplicationState = 'resumed';
  private _settings: DeviceSettings;
  private _backHandlers: readonly (() => boolean)[] = [];

  constructor(settings: Partial<DeviceSettings> = {}) {
    super();
    this._settings = {
      dark: false,
      reducedMotion: false,
      accessibleNavigation: false,
      boldText: false,
      highContrast: false,
      // Text keeps its size unless a test says otherwise: 16 points stay 16.
      scaleText: (points) => points,
      ...settings,
    };
  }

  get state(): ApplicationState {
    return this._state;
  }

  set state(state: ApplicationState) {
    this._state = state;
    this.notifyListeners();
  }

  get settings(): DeviceSettings {
    return this._settings;
  }

  change(settings: Partial<DeviceSettings>): void {
    // A new object instead of a change in place: `useListenable` compares with the one it kept,
    // and an object changed in place would equal itself.
    this._settings = { ...this._settings, ...settings };
    this.notifyListeners();
  }

  onBack(handler: () => boolean): () => void {
    // The newest handler stands first: after A and then B the list is [B, A]. Since the array is
    // replaced and not changed, a handler may register or remove one while `back` still walks the
    // old list.
    this._backHandlers = [handler, ...this._backHandlers];
    return () => {
      this._backHandlers = this._backHandlers.filter((other) => other !== handler);
    };
  }

  /** The shopper presses back; false when the phone would leave the application. */
  back(): boolean {
    // `some` stops at the first handler that returns true, so older ones are not asked then. With
    // no handler at all the answer is false.
    return this._backHandlers.some((handler) => handler());
  }

  async close(): Promise<void> {
    this.closed = true;
  }

  async copyText(text: string): Promise<void> {
    if (this.refusesClipboard) throw new Error('The clipboard refuses');
    this.clipboard = text;
  }

  async pasteText(): Promise<string | undefined> {
    return this.clipboard;
  }

  async share(content: Shared): Promise<boolean> {
    this.shared.push(content);
    return true;
  }

  async openExternally(url: string): Promise<boolean> {
    this.opened.push(url);
    return true;
  }

  haptic(strength: 'selection' | 'light' | 'medium' | 'heavy'): void {
    this.cues.push(strength);
  }

  clickSound(): void {
    this.cues.push('click');
  }
}
