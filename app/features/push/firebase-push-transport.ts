import type { Channels } from '../../platform/platform.ts';

/** The one road of push messages. This version has none: whatever travels on it says that push is not available. */
export class FirebasePushTransport {
  /** The shopper has agreed to order notices. */
  readonly consent: () => boolean;

  constructor({ consent }: { channels: Channels; consent: () => boolean }) {
    this.consent = consent;
  }
}
