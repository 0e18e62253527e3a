import type { Channels } from '../../platform/platform.ts';
import { AddressLocation } from './address-location.ts';

const channel = 'zelvora/location';

/** Geolocation of the phone. */
export interface AddressLocator {
  /** Waits as long as the phone takes. Fails with a `HostError` that says why, or a `NoHandlerError`. */
  current(): Promise<AddressLocation | undefined>;
  /** Ends the search that is under way; nobody waits for that. */
  cancel(): Promise<void>;
}

export class NativeAddressLocator implements AddressLocator {
  private readonly _channels: Channels;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  async current(): Promise<AddressLocation | undefined> {
    return AddressLocation.fromJson(await this._channels.invoke(channel, 'currentPosition'));
  }

  async cancel(): Promise<void> {
    // Without a search, or without a phone that searches, there is nothing to end.
    await this._channels.invoke(channel, 'cancel').catch(() => undefined);
  }
}
