import { ChangeNotifier } from '../base/change-notifier.ts';
import type { Clock } from '../base/clock.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import type { Channels, Preferences } from '../platform/platform.ts';

/** Whether this installation may still be used. Not checked yet: nothing is blocked. */
export class ClientSupportController extends ChangeNotifier {
  readonly blocksStore = false;
  readonly hasVerifiedLock = false;
  readonly requiresUpdate = false;
  readonly accountSuspended = false;
  readonly showPendingVisit = true;

  constructor(_options: {
    /** The phone has confirmed how this installation was distributed. */
    enabled: boolean;
    preferences: Preferences;
    channels: Channels;
    request: StoreRepository['clientSupport'];
    clock: Clock;
  }) {
    super();
  }

  /** An account signs in, or is signed in. */
  noteSignIn(): void {}

  setAccountSuspended(_suspended: boolean): void {}

  setForeground(_foreground: boolean): void {}

  async refresh(): Promise<void> {}
}
