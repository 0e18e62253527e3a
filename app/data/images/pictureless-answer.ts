/*
 * Explains an answer that brought no picture, in two independent ways: who refused it and why,
 * from the status, reason phrase and headers alone, and whether the media host is still producing
 * it, from the headers or else a JSON body. Only the second way reads the body, within limits of
 * size and time, and a failure while reading ends as undefined, not as an error.
 */
import type { Clock } from '../../base/clock.ts';
import { decodeUtf8, isJsonObject, parseJson } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { HttpResponse } from '../../platform/platform.ts';
import { collect } from '../response-body.ts';

type Headers = ReadonlyMap<string, string>;

export interface ImageRefusal {
  readonly reason: string | undefined;
  readonly failureStage: string | undefined;
  readonly serverHop: string | undefined;
}

const proxyFailures: ReadonlyMap<string, string> = new Map([
  ['connection_timeout', 'مهلت اتصال واسط به مقصد تمام شد.'],
  ['connection_refused', 'مقصد اتصال واسط را نپذیرفت.'],
  ['connection_limit_reached', 'سرور تصاویر به سقف ظرفیت رسیده است.'],
  ['dns_error', 'واسط نتوانست نام مقصد را پیدا کند.'],
  ['tls_protocol_error', 'واسط در اتصال امن به مقصد خطا گرفت.'],
]);

/** Who refused the picture, and why, as far as the answer tells. */
export function imageRefusal(status: number, reasonPhrase: string, headers: Headers): ImageRefusal {
  // The name before the semicolon leads to the hop and the word after `error=` picks the message;
  // without a match, `via` stands in for the name and no stage is given.
  const proxy = /^([a-z0-9._~-]+)\s*;\s*error=([a-z_]+)(?:\s*[,;]|\s*$)/i.exec(
    headers.get('proxy-status') ?? '',
  );
  return {
    reason: customReason(status, reasonPhrase.trim()),
    failureStage: proxyFailures.get((proxy?.[2] ?? '').toLowerCase()),
    serverHop:
      serverSoftware(proxy?.[1] ?? headers.get('via') ?? '') ?? serverSoftware(headers.get('server') ?? ''),
  };
}

function customReason(status: number, phrase: string): string | undefined {
  const isOwn =
    status === 503 &&
    /^[ -~]{1,96}$/.test(phrase) &&
    !/^(?:503(?:\s+service unavailable)?|service unavailable)$/i.test(phrase);
  return isOwn ? phrase : undefined;
}

/**
 * The order here decides, not the place in the text: `cloudflare, nginx` yields nginx, whose entry
 * comes first.
 */
const software: readonly (readonly [string, RegExp])[] = [
  ['ArvanCloud', /\barvan(?:cloud)?\b/i],
  ['Apache', /\bapache\b/i],
  ['nginx', /\bnginx\b/i],
  ['Cloudflare', /\bcloudflare\b/i],
];

function serverSoftware(text: string): string | undefined {
  return software.find(([, pattern]) => pattern.test(text))?.[0];
}

const preparationBodyLimitMs = 2_000;
const maxPreparationBytes = 8_192;
const generating = 'preview.generating';

/** What the media host is doing for a picture that it does not have yet, when it says so. */
export async function preparingEvent(
  { headers, body }: HttpResponse,
  clock: Clock,
): Promise<string | undefined> {
  // The two headers together settle it, and the body is then left unread.
  if (
    headers.get('x-zelvora-media-state') === 'generating' &&
    headers.get('x-zelvora-media-event') === generating
  ) {
    return generating;
  }
  // Parameters and case must not matter: `Application/JSON; charset=utf-8` becomes
  // `application/json`.
  const type = headers.get('content-type')?.split(';', 1)[0]?.trim().toLowerCase();
  if (type !== 'application/json' && type !== 'application/problem+json') return undefined;
  try {
    const notice = collect(body, maxPreparationBytes);
    const bytes = await within(clock, preparationBodyLimitMs, notice, 'Preparation notice timed out');
    return announcesPreparation(decodeUtf8(bytes) ?? '') ? generating : undefined;
  } catch {
    return undefined; // only a notice: the picture is asked for again all the same
  }
}

/** True for the document that the media host sends while it produces a preview. */
export function announcesPreparation(text: string): boolean {
  const document = parseJson(text);
  const media = isJsonObject(document) ? document.media : undefined;
  // A `total_bytes` that is absent or null passes, but a number, even 0, makes the result false.
  return (
    isJsonObject(media) &&
    media.schema === 'zelvora.media-state.v1' &&
    media.state === 'generating' &&
    media.event === generating &&
    (media.total_bytes ?? null) === null
  );
}
