import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { JsonObject } from '../../base/json.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';
import type { PushEnvelope } from './push-envelope.ts';

export type PushStatus =
  'disabled' | 'connecting' | 'ready' | 'permissionRequired' | 'unavailable' | 'unsupported';

/** Order notices by push. It says that there are none, and everything works without: @notAvailable */
export class PushController extends ChangeNotifier {
  readonly status: PushStatus = 'unsupported';
  /** The shop has not yet confirmed that an earlier registration has ended. */
  readonly revocationPending = false;
  readonly message = 'اعلان اختیاری Google روی این دستگاه در دسترس نیست.';

  constructor(_options: {
    auth: AuthController;
    transport: FirebasePushTransport;
    /** The shop offers push. */
    enabled: () => boolean;
    /** The shopper has agreed to order notices. */
    consent: () => boolean;
    /** The shop keeps notifications for accounts, so that unread ones can be counted. */
    notificationsEnabled: () => boolean;
    receive: (envelope: PushEnvelope) => void;
  }) {
    super();
  }

  async synchronize(_options: { requestPermission?: boolean; retry?: boolean } = {}): Promise<void> {}

  refreshBadge(): void {}

  /** Runs a reading of the inbox, from which the count of unread notices is taken. */
  observeInbox(read: () => Promise<JsonObject>): Promise<JsonObject> {
    return read();
  }

  /** Whether the application may show this event itself, because the phone does not. */
  async claimForeground(_eventId: string): Promise<boolean> {
    return true;
  }
}
