import type { Account } from '../../data/session/account.ts';
import { UnsettledWrites, type WriteKind } from '../../data/unsettled-writes.ts';
import type { Platform } from '../../platform/platform.ts';
import type { Recovery } from './recovery.ts';

interface Surroundings {
  readonly auth: Account;
  readonly platform: Pick<Platform, 'secureStore' | 'preferences'>;
  readonly recovery: Pick<Recovery, 'keep' | 'insist'>;
}

type Settle = (hub: Surroundings) => unknown;

/** Who brings each kind to its end. The code for that is only fetched when something waits. */
const settlers: Readonly<Record<WriteKind, () => Promise<Settle>>> = {
  message: async () => {
    const { MessageOutbox } = await import('../../features/messages/message-outbox.ts');
    return (hub) => MessageOutbox.of(hub).look();
  },
  address: async () => (await import('../../features/addresses/settle-saved-address.ts')).settleSavedAddress,
};

/** What the shopper has sent goes on after its page has gone, and after the application was closed. */
export class SentWrites {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
    UnsettledWrites.of(hub.platform.preferences).addListener(() => this.look());
  }

  /** Somebody may have signed in. */
  look(): void {
    const { auth, platform } = this._hub;
    if (!auth.hasAccount) return;
    const writes = UnsettledWrites.of(platform.preferences);
    const owner = auth.accountId;
    for (const kind of Object.keys(settlers) as WriteKind[]) {
      const names = writes.namesOf(owner, kind);
      if (names.some((name) => writes.attendants({ owner, kind, name }) === 0)) void this._settle(kind);
    }
  }

  private async _settle(kind: WriteKind): Promise<void> {
    // Code that can't be fetched now is asked for at the next occasion.
    const settle = await settlers[kind]().catch(() => undefined);
    settle?.(this._hub);
  }
}
