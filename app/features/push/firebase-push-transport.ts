import type { Channels } from '../../platform/platform.ts';

/** The one road of push messages. Nothing travels on it: @notAvailable */
export class FirebasePushTransport {
  /** The shopper has agreed to order notices. */
  readonly consent: () => boolean;

  constructor({ consent }: { channels: Channels; consent: () => boolean }) {
    this.consent = consent;
  }
}
