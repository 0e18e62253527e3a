import type { Clock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import { within } from '../../base/time-limit.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { PushRegistrationLease } from './push-gateway.ts';
import {
  mostRegistrations,
  type PushRegistration,
  type PushRegistrationStore,
  readRegistrations,
  SecurePushRegistrationStore,
  writeRegistrations,
} from './push-registrations.ts';

const callMs = 12_000;

interface Surroundings {
  readonly clock: Clock;
  readonly secureStore: SecureStore;
  /** The session that is to be served now. */
  readonly target: () => string | undefined;
}

/** Journal of this phone's push registrations: each stays until the shop has ended it or it has run out. */
export class PushJournal {
  private readonly _clock: Clock;
  private readonly _store: PushRegistrationStore;
  private readonly _target: () => string | undefined;
  private readonly _leases = new Map<string, PushRegistrationLease>();
  private _registrations: readonly PushRegistration[] = [];
  private _isLoaded = false;
  private _cleanupPending = false;

  constructor({ clock, secureStore, target }: Surroundings) {
    this._clock = clock;
    this._store = new SecurePushRegistrationStore(secureStore);
    this._target = target;
  }

  /** The shop has not yet confirmed that a registration has ended. */
  get cleanupPending(): boolean {
    return this._cleanupPending;
  }

  async load(): Promise<void> {
    if (this._isLoaded) return;
    const text = await this._within(this._store.read());
    this._registrations = text === undefined ? [] : readRegistrations(text);
    this._isLoaded = true;
  }

  leaseOf(session: string): PushRegistrationLease | undefined {
    return this._leases.get(session);
  }

  /** With its lease a session's registrations can be ended later, whoever is signed in by then. */
  keepLease(lease: PushRegistrationLease): void {
    this._leases.set(lease.session, lease);
  }

  /** The one registration of a session on this installation, written down before the shop hears of it. */
  async registrationOf(
    { session, expiresAt: expiry }: PushRegistrationLease,
    target: string,
  ): Promise<PushRegistration> {
    const known = this._registrations.find(
      (one) => !one.retired && one.session === session && one.target === target,
    );
    if (known) return known;
    if (this._registrations.length >= mostRegistrations) throw new StateError('Cleanup remains pending');
    const registration = { id: requestUuid(), session, target, expiry, retired: false };
    this._registrations = [...this._registrations, registration];
    await this._save();
    return registration;
  }

  /** Ends at the shop what is over. What can't be ended stays, and keeps new registrations away. */
  async retire(isOver: (registration: PushRegistration) => boolean): Promise<void> {
    for (const registration of this._registrations) registration.retired ||= isOver(registration);
    await this._save();
    let isPending = false;
    for (const registration of this._registrations) {
      const hasRunOut = registration.expiry <= this._clock.now();
      if (!hasRunOut && !registration.retired) continue;
      if (hasRunOut || (await this._revoke(registration)))
        this._registrations = this._registrations.filter((other) => other !== registration);
      else isPending = true;
    }
    this._cleanupPending = isPending;
    await this._save();
    for (const session of [...this._leases.keys()]) {
      const isNeeded =
        session === this._target() ||
        this._registrations.some((registration) => registration.session === session);
      if (!isNeeded) this._leases.delete(session);
    }
  }

  private async _revoke({ session, id }: PushRegistration): Promise<boolean> {
    const lease = this._leases.get(session);
    if (!lease) return false;
    try {
      await this._within(lease.revoke(id));
      return true;
    } catch {
      return false; // whatever went wrong: the shop has not confirmed it
    }
  }

  private _save(): Promise<void> {
    return this._within(this._store.write(writeRegistrations(this._registrations)));
  }

  private _within<T>(work: Promise<T>): Promise<T> {
    return within(this._clock, callMs, work, 'Push did not answer in time');
  }
}
