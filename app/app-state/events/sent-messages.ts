import { WaitingMessages } from '../../features/messages/waiting-messages.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Platform } from '../../platform/platform.ts';
import type { Recovery } from './recovery.ts';

interface Surroundings {
  readonly auth: AuthController;
  readonly platform: Platform;
  readonly recovery: Recovery;
}

/**
 * What the shopper has sent to the support goes on after its page and after the application was closed. The code for
 * that is only fetched when something waits.
 */
export class SentMessages {
  private readonly _hub: Surroundings;
  private _isFetched = false;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Somebody may have signed in. */
  async look(): Promise<void> {
    const { auth, platform } = this._hub;
    if (this._isFetched || !auth.hasAccount) return;
    if (new WaitingMessages(platform.preferences).of(auth.accountId).length === 0) return;
    this._isFetched = true;
    try {
      const { MessageOutbox } = await import('../../features/messages/message-outbox.ts');
      MessageOutbox.of(this._hub).look(); // from now on by itself
    } catch {
      this._isFetched = false; // the next sign of the account is the next occasion
    }
  }
}
