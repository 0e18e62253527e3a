import { isJsonObject } from '../../base/json.ts';
import type { ViewContext } from '../../design/view-context.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';

/** What the camera is wanted for. The host knows each by this name. */
export type ScanPurpose = 'scan' | 'pair' | 'envelope' | 'preparePeer';

/** The view that wants to scan. */
export type ScanView = Pick<ViewContext, 'mounted' | 'isCurrent'>;

interface CodeScan<T> {
  readonly view: ScanView;
  readonly channels: Pick<Channels, 'invoke'>;
  /** What a scanned text stands for; nothing when it is not what was wanted. */
  readonly read: (text: string) => T | undefined;
  /** The result when the camera has nothing to read, and is ready. */
  readonly ready?: T;
  /** Tells the shopper why there is no result; ends when it has been read. */
  readonly showFailure: (message: string) => Promise<unknown>;
}

type Outcome<T> =
  | { readonly result: T }
  | { readonly failure: string }
  /** The shopper wanted no result. */
  | 'cancelled';

const channel = 'zelvora/product-qr';
const longestText = 2048;

/** There is one camera. */
let isScanning = false;

/** Opens the phone's scanner for one code. Without a result the shopper has been told why, or knows. */
export async function scanCode<T>(purpose: ScanPurpose, scan: CodeScan<T>): Promise<T | undefined> {
  const { view, channels, showFailure } = scan;
  if (isScanning || !isVisible(view)) return undefined;
  isScanning = true;
  try {
    const outcome = judge(purpose, scan, await askPhone(channels, channel, purpose));
    if (!isVisible(view) || outcome === 'cancelled') return undefined;
    if ('result' in outcome) return outcome.result;
    await showFailure(messageOf(outcome.failure, purpose));
    return undefined;
  } finally {
    isScanning = false;
  }
}

export function isVisible({ mounted, isCurrent }: ScanView): boolean {
  return mounted && isCurrent;
}

function judge<T>(
  purpose: ScanPurpose,
  { read, ready }: CodeScan<T>,
  reply: HostValue | undefined,
): Outcome<T> {
  if (!isJsonObject(reply) || reply instanceof Uint8Array) return { failure: 'unavailable' };
  const { state } = reply;
  const entries = Object.keys(reply).length;
  if (state === 'cancelled') return 'cancelled';
  if (purpose === 'preparePeer' && state === 'ready' && entries === 1 && ready !== undefined) {
    return { result: ready };
  }
  if (state !== 'found') return { failure: typeof state === 'string' ? state : 'unavailable' };
  const text = reply[purpose === 'scan' ? 'url' : 'payload'];
  const isText = entries === 2 && typeof text === 'string' && text.length <= longestText;
  const result = isText ? read(text) : undefined;
  return result === undefined ? { failure: 'invalid' } : { result };
}

const wrongCode: Readonly<Record<ScanPurpose, string>> = {
  scan: 'این کد، پیوند کالای زلورا نیست.',
  pair: 'کد اتصال را از دستگاه دیگر اسکن کنید.',
  preparePeer: 'کد اتصال را از دستگاه دیگر اسکن کنید.',
  envelope: 'کد انتقال را از دستگاه دیگر اسکن کنید.',
};

function messageOf(failure: string, purpose: ScanPurpose): string {
  switch (failure) {
    case 'permission':
      return 'برای اسکن کد، دسترسی به دوربین را در تنظیمات برنامه بدهید.';
    case 'timeout':
      return 'کدی خوانده نشد. نور و فاصلهٔ دوربین را تنظیم کنید و دوباره امتحان کنید.';
    case 'invalid':
      return wrongCode[purpose];
    default:
      return 'دوربین در دسترس نیست. پس از آزاد شدن دوربین دوباره امتحان کنید.';
  }
}
