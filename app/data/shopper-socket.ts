import { type Clock, systemClock } from '../base/clock.ts';
import { within } from '../base/time-limit.ts';
import type { Uri } from '../base/uri.ts';
import type { HostSocket, Sockets } from '../platform/platform.ts';

export const shopperProtocol = 'zelvora.shopper';

/** Far more than any event has: one that is only too long to be read must not cost the connection. */
const mostBytes = 2 ** 20;

/** The one address at which the shop speaks to shoppers; a token is sent to no other. */
export function isShopperSocketEndpoint(endpoint: Uri, shopOrigin: Uri): boolean {
  return (
    endpoint.scheme === 'wss' &&
    endpoint.host === shopOrigin.host &&
    endpoint.port === 443 &&
    !endpoint.userInfo &&
    endpoint.path === '/wordpress-ws' &&
    endpoint.query === undefined &&
    endpoint.fragment === undefined
  );
}

/** Opens the shopper's websocket from the last event on; for a guest without a token. */
export async function createShopperSocket(
  sockets: Sockets,
  endpoint: Uri,
  token: string | undefined,
  lastEventId: string,
  { clock = systemClock, signal }: { clock?: Clock; signal?: AbortSignal } = {},
): Promise<HostSocket> {
  const trigger = new AbortController();
  const abort = () => trigger.abort();
  if (signal?.aborted) abort();
  signal?.addEventListener('abort', abort, { once: true });
  const opening = sockets.connect({
    url: endpoint.toString(),
    protocols: [shopperProtocol],
    headers: {
      ...(token !== undefined && { Authorization: `Bearer ${token}` }),
      'Last-Event-ID': lastEventId,
    },
    pingIntervalMs: 25_000,
    mostBytes,
    packed: true,
    signal: trigger.signal,
  });
  try {
    return await within(clock, 15_000, opening, 'Shopper socket timed out');
  } catch (error) {
    abort(); // also ends a connection that would come too late
    throw error;
  } finally {
    signal?.removeEventListener('abort', abort);
  }
}
