import { hideKey } from './hide-key.ts';
import type { PageDocument } from './page-platform.ts';
import type { PortPreferences } from './port-stores.ts';
import { returnToHost } from './return-to-host.ts';

/** When the first screen has long been drawn. */
const quietAfterMs = 3000;

/** Deferred work of the page's start, once it has been drawn and nobody waits for it. `closed` ends with the host. */
export function settlePage(
  { socket }: PageDocument,
  { closed, preferences }: { closed: Promise<unknown>; preferences: PortPreferences },
): void {
  // Its code is loaded by now, while the host still is.
  if (socket) void closed.then(() => returnToHost(socket.acquaintance));
  setTimeout(() => {
    void preferences.fetchTexts().catch(() => undefined);
    hideKey();
  }, quietAfterMs);
}
