import type { Account } from '../../data/session/account.ts';
import { UnsettledWrites } from '../../data/unsettled-writes.ts';
import type { Platform } from '../../platform/platform.ts';
import { addressWrite, SavedAddressRepository } from './saved-address-repository.ts';

interface Surroundings {
  readonly auth: Account;
  readonly platform: Pick<Platform, 'secureStore' | 'preferences'>;
  readonly recovery: { insist<T>(read: () => Promise<T>, isWanted: () => boolean): Promise<T> };
}

/**
 * Brings to its end what was written into the address book, once its page has gone. What the shop refuses stays
 * recorded: the next visit tells of it.
 */
export async function settleSavedAddress({ auth, platform, recovery }: Surroundings): Promise<void> {
  const writes = UnsettledWrites.of(platform.preferences);
  const write = addressWrite(auth.accountId);
  // Until accounts are merged nothing is written; the session tells of the end.
  if (auth.mergeNeedsRecovery || writes.attendants(write) > 0) return;
  const { sessionIdentity } = auth;
  const repository = new SavedAddressRepository(auth, platform.secureStore, writes);
  const leave = writes.attend(write);
  const isWanted = () =>
    auth.sessionIdentity === sessionIdentity && !auth.mergeNeedsRecovery && writes.attendants(write) === 1;
  try {
    await recovery.insist(() => repository.recover({ isUnseen: true }), isWanted);
  } catch {
    // Without a page there is nobody to tell.
  }
  // Whatever is still open now waits for the shopper.
  if (isWanted()) await writes.remove(write);
  leave();
}
