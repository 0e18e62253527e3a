import { type HostValue, NoHandlerError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';
import type { Page } from '../host-channels.ts';
import { readCodes } from '../read-codes.ts';

const window = 'zelvora/host_window';
/** How long the camera looks for a code. */
const patienceMs = 60_000;
/** What ends a scan without a code. */
const ends = ['cancelled', 'permission', 'timeout', 'invalid', 'unavailable'];

/**
 * A scanner that sees what the developer's commands hold before it. With nothing there, a window lets the developer
 * point it at another window, such as that of a second phone.
 */
export function productQr({ channels, phone }: Host): void {
  const scan =
    (name: 'url' | 'payload') =>
    async (_: HostValue, page: Page): Promise<HostValue> => {
      const sight = phone.codesInSight.shift();
      const seen =
        sight === undefined
          ? await look(page)
          : typeof sight === 'string'
            ? sight
            : (await readCodes(sight))[0];
      const state = seen ?? 'timeout';
      return ends.includes(state) ? { state } : { state: 'found', [name]: state };
    };
  channels.answer('zelvora/product-qr', {
    scan: scan('url'),
    pair: scan('payload'),
    envelope: scan('payload'),
    preparePeer: () => ({ state: 'ready' }),
  });
}

/** Reads picture after picture until there is a code in one; else gives the reason why there is none. */
async function look({ remote }: Page): Promise<string> {
  const ask = (method: string) => remote.channels.invoke({ channel: window, method, argument: null });
  const until = performance.now() + patienceMs;
  try {
    while (performance.now() < until) {
      const picture = await ask('look');
      if (!(picture instanceof Uint8Array)) return 'cancelled';
      const [code] = await readCodes(picture);
      if (code !== undefined) return code;
    }
    return 'timeout';
  } catch (error) {
    if (error instanceof NoHandlerError) return 'unavailable';
    throw error;
  } finally {
    await ask('close').catch(() => undefined); // the window went with its page
  }
}
