import type { PhoneCallOn } from '../../platform/phone-methods.ts';
import { type Channels, type HostValue, NoHandlerError } from '../../platform/platform.ts';
import { DistributionPolicy } from './distribution-policy.ts';

const channel = 'zelvora/updates';
export type UpdateCall = PhoneCallOn<typeof channel>;

/** Channel to the phone's update service, which only exists where the application updates itself. */
export class AndroidBackgroundUpdateBridge {
  private readonly _channels: Channels;
  private _stop: (() => void) | undefined;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  async invoke(...call: UpdateCall): Promise<HostValue> {
    if (!DistributionPolicy.current.directUpdates) return { phase: 'unsupported' };
    return this._channels.invoke(channel, ...call);
  }

  /** Who hears that a notification of an update was tapped, or nobody. */
  setNotificationOpenedHandler(handler: (() => Promise<void>) | undefined): void {
    if (!DistributionPolicy.current.directUpdates) return;
    this._stop?.();
    this._stop = handler
      ? this._channels.handle(channel, async (method) => {
          if (method !== 'notificationOpened') throw new NoHandlerError(channel, method);
          await handler();
          return null;
        })
      : undefined;
  }
}
