import type { Device } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';
import type { LandingShopPresence } from './landing-shop-presence.ts';

interface Surroundings {
  readonly device: Pick<Device, 'state'>;
  readonly navigator: Pick<PageStackController, 'top'>;
  /** The store shows the shop's list, and nothing of the root screen lies over it. */
  readonly visible: () => boolean;
}

/** Waits until the shop's list has really been painted before the shopper's eyes, and then tells of it. */
export class LandingShopFrame {
  private readonly _presence: LandingShopPresence;
  private readonly _around: Surroundings;
  private _isDrawing = false;

  constructor(presence: LandingShopPresence, around: Surroundings) {
    this._presence = presence;
    this._around = around;
  }

  /** Called whenever something that decides may have changed. */
  readonly check = (): void => {
    if (this._isDrawing || !this._presence.pending || !this._visible()) return;
    this._isDrawing = true;
    afterFrame(() => {
      this._isDrawing = false;
      this._presence.afterVisibleFrame(this._visible);
    });
  };

  private readonly _visible = (): boolean => {
    const { device, navigator, visible } = this._around;
    const { top } = navigator;
    return device.state === 'resumed' && top.isFirst && top.isSettled && hasRoom() && visible();
  };
}

/** A phone may give the page its size later than its first frame. */
function hasRoom(): boolean {
  return globalThis.innerWidth !== 0 && globalThis.innerHeight !== 0;
}
