import { ChangeNotifier } from '../../base/change-notifier.ts';
import { plainText } from '../../base/plain-text.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { MessageGateway } from './message-gateway.ts';
import { MessageSchema } from './message-schema.ts';
import type { MessageStore } from './message-store.ts';

/** Binds a controller to the session in which it was made. After that has ended it neither asks nor notifies. */
export abstract class ScopedMessages extends ChangeNotifier {
  readonly gateway: MessageGateway;
  readonly store: MessageStore;
  /** The number of the account that was signed in at the beginning. */
  readonly owner: number;
  readonly session: string | undefined;
  schema = new MessageSchema();

  constructor(gateway: MessageGateway, store: MessageStore) {
    super();
    this.gateway = gateway;
    this.store = store;
    this.owner = gateway.accountId;
    this.session = gateway.sessionIdentity;
  }

  /** What went wrong, or how things stand, for the shopper. */
  abstract get error(): string | undefined;

  /** The shop could not be asked last time. */
  abstract get offline(): boolean;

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

  /** A failure in the shopper's words. */
  message(failure: unknown): string {
    return failure instanceof AuthFailure ? plainText(failure.message) : 'اتصال کامل نشد. دوباره تلاش کنید.';
  }
}
