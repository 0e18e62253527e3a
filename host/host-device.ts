import type { DeviceReport, HostCalls } from '../app/platform/contract.ts';
import type { SharedFile } from '../app/platform/platform.ts';
import type { Page } from './host-channels.ts';

/** Something that the application asked of the phone. */
export type DeviceAction =
  | { readonly kind: 'close' | 'click' }
  | { readonly kind: 'haptic'; readonly strength: string }
  | { readonly kind: 'open'; readonly url: string }
  | ({ readonly kind: 'share' } & SharedContent);

export interface SharedContent {
  readonly text: string | null;
  readonly subject: string | null;
  readonly file: SharedFile | null;
}

const keptActions = 100;

/** The phone itself, as far as a stand-in can be one: a test or the developer holds it in the hand. */
export class HostDevice {
  clipboard: string | null = null;
  /** Opens an address outside the application; answers whether that worked. */
  openOutside: (url: string) => boolean = (url) => {
    this._keep({ kind: 'open', url });
    return true;
  };
  /** Where a browser on this machine finds what the application knows by another address. */
  addressOutside: (url: string) => string = (url) => url;
  /** Takes what the application shares; answers whether it was taken. */
  takeShared: (content: SharedContent) => Promise<boolean> = async (content) => {
    this._keep({ kind: 'share', ...content });
    return true;
  };
  /** The last things that the application asked for, oldest first. */
  readonly actions: DeviceAction[] = [];
  private readonly _pages = new Set<Page>();
  private _report: DeviceReport = {
    state: 'resumed',
    dark: false,
    reducedMotion: false,
    accessibleNavigation: false,
    boldText: false,
    highContrast: false,
    textSizes: [],
  };

  get report(): DeviceReport {
    return this._report;
  }

  /** Changes the state or settings; ends when every page has heard of it or is gone. */
  async change(part: Partial<DeviceReport>): Promise<void> {
    this._report = { ...this._report, ...part };
    await Promise.allSettled([...this._pages].map((page) => page.remote.device.changed(this._report)));
  }

  /** Presses the system's back; true when a page used it up. */
  async back(): Promise<boolean> {
    const page = [...this._pages].at(-1);
    return page ? page.remote.device.back() : false;
  }

  open(page: Page): HostCalls['device'] {
    this._pages.add(page);
    void page.closed.then(() => this._pages.delete(page));
    return {
      close: async () => this._keep({ kind: 'close' }),
      copyText: async (text) => {
        this.clipboard = text;
      },
      pasteText: async () => this.clipboard,
      share: (content) => this.takeShared(content),
      openExternally: async (url) => this.openOutside(url),
      addressOutside: async (url) => this.addressOutside(url),
      haptic: async (strength) => this._keep({ kind: 'haptic', strength }),
      clickSound: async () => this._keep({ kind: 'click' }),
    };
  }

  private _keep(action: DeviceAction): void {
    this.actions.push(action);
    if (this.actions.length > keptActions) this.actions.shift();
  }
}
