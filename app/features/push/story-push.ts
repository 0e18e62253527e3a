import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

/** Notices of new stories. @notAvailable */
export class StoryPush extends ChangeNotifier {
  /** The settings offer it. */
  readonly visible = false;
  /** The story whose notice the shopper tapped, until it has been shown. */
  readonly openedStoryId: string | undefined;

  constructor(_transport: FirebasePushTransport) {
    super();
  }

  /** Hears whether the shop offers the notices; nothing when that is not known. */
  sync(_discovery: boolean | undefined): void {}

  consumeOpened(): void {}
}
