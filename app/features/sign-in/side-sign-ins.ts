import type { NativeMessagingLogin } from './native-messaging-login.ts';
import type { PendingPhoneSignIn } from './pending-phone-sign-in.ts';

/** Sign-ins that may be under way beside the phone steps. */
export class SideSignIns {
  /** For the accounts of other phones; each belongs to the session that is held now and ends with it. */
  readonly pendingPhoneSignIns = new Set<PendingPhoneSignIn>();
  messengerLogin: NativeMessagingLogin | undefined;

  get any(): boolean {
    return this.pendingPhoneSignIns.size > 0 || this.messengerLogin !== undefined;
  }

  cancelPhoneSignIns(): void {
    for (const pending of [...this.pendingPhoneSignIns]) pending.cancel();
  }

  cancelAll(): void {
    this.messengerLogin?.cancel();
    this.cancelPhoneSignIns();
  }
}
