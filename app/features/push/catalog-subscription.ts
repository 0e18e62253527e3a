import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

/** The daily wake-up that renews the offline catalog. @notAvailable */
export class CatalogSubscription extends ChangeNotifier {
  /** The settings offer it. */
  readonly visible = false;
  readonly trial = false;
  readonly requested = false;
  readonly busy = false;
  readonly failed = false;

  /** `eligible` tells whether the shop offers it; nothing when that is not known. */
  constructor(_transport: FirebasePushTransport, _eligible: () => boolean | undefined) {
    super();
  }

  async sync(_options: { enable?: boolean } = {}): Promise<void> {}
}
