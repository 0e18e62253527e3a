import { ChangeNotifier } from '../../base/change-notifier.ts';
import { plainText } from '../../base/plain-text.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { MessageGateway } from './message-gateway.ts';
import { MessageSchema } from './message-schema.ts';
import type { MessageStore } from './message-store.ts';

/** What belongs to one sign-in, and falls silent for good when that ends. */
export class ScopedMessages extends ChangeNotifier {
  readonly gateway: MessageGateway;
  readonly store: MessageStore;
  /** The number of the account that was signed in at the beginning. */
  readonly owner: number;
  readonly session: string | undefined;
  /** What went wrong, or how things stand, for the shopper. */
  error: string | undefined;
  /** The shop could not be asked last time. */
  offline = false;
  /** Something is missing, or waits, because the shop was out of reach or busy. */
  isCutOff = false;
  schema = new MessageSchema();

  constructor(gateway: MessageGateway, store: MessageStore) {
    super();
    this.gateway = gateway;
    this.store = store;
    this.owner = gateway.accountId;
    this.session = gateway.sessionIdentity;
  }

  get active(): boolean {
    const { gateway, owner, session } = this;
    return (
      !this.disposed &&
      owner > 0 &&
      session !== undefined &&
      gateway.signedIn &&
      gateway.accountId === owner &&
      gateway.sessionIdentity === session
    );
  }

  changed(): void {
    if (this.active) this.notifyListeners();
  }

  succeeded(): void {
    this.error = undefined;
    this.isCutOff = false;
  }

  failed(failure: unknown): void {
    this.error = this.message(failure);
    this.isCutOff = isPassing(failure);
  }

  /** A failure in the shopper's words. */
  message(failure: unknown): string {
    return failure instanceof AuthFailure ? plainText(failure.message) : 'اتصال کامل نشد. دوباره تلاش کنید.';
  }
}
