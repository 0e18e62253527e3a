import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

/** Notices of new versions. @notAvailable */
export class DirectReleasePush extends ChangeNotifier {
  readonly available = false;

  constructor(_transport: FirebasePushTransport) {
    super();
  }

  async sync(_options: { enable?: boolean; retry?: boolean } = {}): Promise<void> {}
}
