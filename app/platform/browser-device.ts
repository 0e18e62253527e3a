import type { DeviceReport, HostCalls } from './contract.ts';
import { hideKey } from './hide-key.ts';
import { type ApplicationState, HostError } from './platform.ts';
import { PortDevice } from './port-device.ts';

/** From being used to being gone. */
const states: readonly ApplicationState[] = ['resumed', 'inactive', 'hidden', 'paused', 'detached'];

const vibrations = { selection: 5, light: 10, medium: 20, heavy: 35 } as const;

/** Addresses that would run or read something in this window instead of leaving it. */
const ownSchemes = /^(javascript|data|blob|file|filesystem|about|vbscript|view-source):/i;

/** Simulates a phone in a browser window, on top of what the host reports. */
export class BrowserDevice extends PortDevice {
  private readonly _dark = matchMedia('(prefers-color-scheme: dark)');
  private readonly _reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
  private readonly _highContrast = matchMedia('(prefers-contrast: more)');
  private _reported: DeviceReport;
  private _windowState: ApplicationState = 'resumed';
  private _hadFocus = false;

  constructor(host: HostCalls['device'], report: DeviceReport) {
    super(host, report);
    this._reported = report;
    this._followWindow();
    this._followBack();
    for (const query of [this._dark, this._reducedMotion, this._highContrast]) {
      query.addEventListener('change', () => this.apply(this._reported));
    }
    this._windowState = this._shownState();
    this.apply(report);
  }

  override async close(): Promise<void> {
    await super.close();
    window.close(); // a window that the shopper opened herself stays: browsers allow no more
  }

  override copyText(text: string): Promise<void> {
    return navigator.clipboard.writeText(text);
  }

  override async pasteText(): Promise<string | undefined> {
    return (await navigator.clipboard.readText()) || undefined;
  }

  override async share(content: Parameters<PortDevice['share']>[0]): Promise<boolean> {
    const { text, subject, file } = content;
    const files = file && [new File([new Uint8Array(file.bytes)], file.name, { type: file.mimeType })];
    const data = { ...(text && { text }), ...(subject && { title: subject }), ...(files && { files }) };
    if (!navigator.canShare?.(data)) return super.share(content);
    return navigator.share(data).then(
      () => true,
      (error: DOMException) => {
        if (error.name === 'AbortError') return false; // the shopper thought better of it
        throw new HostError('share_refused', error.message);
      },
    );
  }

  override async openExternally(url: string): Promise<boolean> {
    // Browsers pass over such characters, wherever in the scheme they stand.
    if (ownSchemes.test(url.replace(/[\0-\x20]+/g, ''))) return false;
    const opened = window.open('about:blank', '_blank');
    if (!opened) return false;
    opened.opener = null;
    opened.location.href = await this.host.addressOutside(url);
    return true;
  }

  override haptic(strength: keyof typeof vibrations): void {
    navigator.vibrate?.(vibrations[strength]);
  }

  protected override apply(report: DeviceReport): void {
    this._reported = report;
    super.apply({
      ...report,
      state: further(report.state, this._windowState),
      dark: report.dark || this._dark.matches,
      reducedMotion: report.reducedMotion || this._reducedMotion.matches,
      highContrast: report.highContrast || this._highContrast.matches,
    });
  }

  /** A window that was left for another one is inactive; one that cannot be seen is hidden, and then paused. */
  private _followWindow(): void {
    const look = () => this._enter(this._shownState());
    window.addEventListener('focus', look);
    // The focus may have gone into a frame of this page, which only the next task can tell.
    window.addEventListener('blur', () => setTimeout(look));
    document.addEventListener('visibilitychange', () => {
      look();
      if (document.hidden) this._enter('paused');
    });
    window.addEventListener('pagehide', () => this._enter('detached'));
    window.addEventListener('pageshow', look);
  }

  private _shownState(): ApplicationState {
    const hasFocus = document.hasFocus();
    this._hadFocus ||= hasFocus;
    if (document.hidden) return 'hidden';
    // One that opens behind a terminal, or is loaded anew from the developer tools, is looked at all the same.
    const wasUsed = this._hadFocus && navigator.userActivation.hasBeenActive;
    return wasUsed && !hasFocus ? 'inactive' : 'resumed';
  }

  private _enter(state: ApplicationState): void {
    if (state === this._windowState) return;
    // A blur that is told late must not bring a paused window back.
    if (state === 'hidden' && this._windowState === 'paused') return;
    this._windowState = state;
    this.apply(this._reported);
  }

  /**
   * The browser's back leaves one spare entry of the history, which is put back as long as the page uses
   * the step. It is only made while the shopper touches the page: browsers skip entries that came by themselves.
   */
  private _followBack(): void {
    const arm = () => {
      if (history.state === 'spare') return;
      hideKey(); // only the newest entry can be changed
      history.pushState('spare', '');
    };
    window.addEventListener('pointerdown', arm);
    window.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape') arm();
      else if (!event.defaultPrevented && !event.isComposing && !event.repeat) this.goBack();
    });
    window.addEventListener('popstate', () => {
      // Steps in a frame of this page may have left entries of the same kind behind.
      if (this.goBack()) history.pushState('spare', '');
    });
  }
}

function further(a: ApplicationState, b: ApplicationState): ApplicationState {
  return states.indexOf(a) > states.indexOf(b) ? a : b;
}
