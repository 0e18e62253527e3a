/*
 * Keeps the host's last report about the device and serves state and settings from it without
 * asking again. A new report arrives through `calls.changed`, replaces what was kept and wakes the
 * listeners only if something differs. The system's back comes in the same way and is offered to
 * the handlers registered with `onBack`. What the page wants done, such as copying or sharing,
 * goes straight to the host.
 */
import { ChangeNotifier } from '../base/change-notifier.ts';
import type { DeviceReport, HostCalls, PageCalls } from './contract.ts';
import type { ApplicationState, Device, DeviceSettings, SharedFile } from './platform.ts';
import { ignoreLostHost } from './port-channels.ts';
import { textScaler } from './text-scaler.ts';

/** The device as its host reports it. */
export class PortDevice extends ChangeNotifier implements Device {
  protected readonly host: HostCalls['device'];
  private _state: ApplicationState;
  private _settings: DeviceSettings;
  private _settingsText: string;
  private _backHandlers: readonly (() => boolean)[] = [];

  constructor(host: HostCalls['device'], report: DeviceReport) {
    super();
    this.host = host;
    this._state = report.state;
    this._settings = readSettings(report);
    this._settingsText = settingsText(report);
  }

  get state(): ApplicationState {
    return this._state;
  }

  get settings(): DeviceSettings {
    return this._settings;
  }

  onBack(handler: () => boolean): () => void {
    // The newest handler comes first, so what opened last gets the back before what lies under it.
    // Each change builds a new array, so a handler may register or remove others while `goBack`
    // still walks the old one.
    this._backHandlers = [handler, ...this._backHandlers];
    return () => {
      this._backHandlers = this._backHandlers.filter((other) => other !== handler);
    };
  }

  /** Offers the system's back to the page; true when it was used up. */
  goBack(): boolean {
    // Stops at the first handler that returns true; without handlers the answer is false.
    return this._backHandlers.some((handler) => handler());
  }

  close(): Promise<void> {
    return this.host.close();
  }

  copyText(text: string): Promise<void> {
    return this.host.copyText(text);
  }

  async pasteText(): Promise<string | undefined> {
    return (await this.host.pasteText()) ?? undefined;
  }

  share({ text, subject, file }: { text?: string; subject?: string; file?: SharedFile }): Promise<boolean> {
    return this.host.share({ text: text ?? null, subject: subject ?? null, file: file ?? null });
  }

  openExternally(url: string): Promise<boolean> {
    return this.host.openExternally(url);
  }

  haptic(strength: 'selection' | 'light' | 'medium' | 'heavy'): void {
    ignoreLostHost(this.host.haptic(strength));
  }

  clickSound(): void {
    ignoreLostHost(this.host.clickSound());
  }

  readonly calls: PageCalls['device'] = {
    changed: async (report) => this.apply(report),
    back: async () => this.goBack(),
  };

  protected apply(report: DeviceReport): void {
    const text = settingsText(report);
    if (text === this._settingsText && report.state === this._state) return;
    // Who only watches the settings sees no change when the state alone has changed.
    if (text !== this._settingsText) this._settings = readSettings(report);
    this._settingsText = text;
    this._state = report.state;
    this.notifyListeners();
  }
}

/**
 * Leaves `state` out, since it changes on its own and is kept apart from the settings.
 */
function readSettings({ state: _state, textSizes, ...settings }: DeviceReport): DeviceSettings {
  return { ...settings, scaleText: textScaler(textSizes) };
}

/**
 * With the state blanked, two reports give the same text exactly when their settings match, which
 * spares a comparison field by field.
 */
function settingsText(report: DeviceReport): string {
  return JSON.stringify({ ...report, state: null });
}
