import { logFailures } from './base/failure-log.ts';
import { dispatchBackgroundMessages } from './features/push/background-messages.ts';
import { createPagePlatform } from './platform/page-platform.ts';

/** The third way into the application: the phone opens it for push messages that come while it is closed. */
export async function backgroundMessagesMain(): Promise<void> {
  logFailures(window, console.error);
  await dispatchBackgroundMessages(createPagePlatform({ background: true }).channels);
}

void backgroundMessagesMain();
