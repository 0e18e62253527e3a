import type { ScanEnd } from '../../app/platform/phone-methods.ts';
import { NoHandlerError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';
import { askPage, type Page } from '../host-channels.ts';
import { readCodes } from '../read-codes.ts';

const window = 'zelvora/host_window';
/** How long the camera looks for a code. */
const patienceMs = 60_000;
/** What ends a scan without a code. */
const ends = ['cancelled', 'permission', 'timeout', 'invalid', 'unavailable'] as const;

/**
 * A scanner that sees what the developer's commands hold before it. With nothing there, a window lets the developer
 * point it at another window, such as that of a second phone.
 */
export function productQr({ channels, phone }: Host) {
  const scan =
    <Found>(found: (code: string) => Found) =>
    async (_: null, page: Page): Promise<Found | ScanEnd> => {
      const sight = phone.codesInSight.shift();
      const seen =
        sight === undefined
          ? await look(page)
          : typeof sight === 'string'
            ? sight
            : (await readCodes(sight))[0];
      const code = seen ?? 'timeout';
      const end = ends.find((state) => state === code);
      return end ? { state: end } : found(code);
    };
  return channels.answer('zelvora/product-qr', {
    scan: scan((url) => ({ state: 'found', url })),
    pair: scan((payload) => ({ state: 'found', payload })),
    envelope: scan((payload) => ({ state: 'found', payload })),
    preparePeer: () => ({ state: 'ready' }),
  });
}

/** Reads picture after picture until there is a code in one; else gives the reason why there is none. */
async function look(page: Page): Promise<string> {
  const until = performance.now() + patienceMs;
  try {
    while (performance.now() < until) {
      const picture = await askPage(page, window, 'look');
      if (!(picture instanceof Uint8Array)) return 'cancelled';
      const [code] = await readCodes(picture);
      if (code !== undefined) return code;
    }
    return 'timeout';
  } catch (error) {
    if (error instanceof NoHandlerError) return 'unavailable';
    throw error;
  } finally {
    await askPage(page, window, 'close').catch(() => undefined); // the window went with its page
  }
}
