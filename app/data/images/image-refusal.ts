/**
 * Turns the status, reason phrase and headers of an answer into what can be told of a failed
 * picture. Each part is worked out on its own and stays undefined when the answer gives no usable
 * hint. Headers are looked up by lower-case names, so the map must hold them that way.
 */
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
  // For `edge; error=dns_error; details=x` the groups are `edge` and `dns_error`; the anchor at
  // the start means that only the first proxy listed counts.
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

/**
 * With status 503, `Preview queue full` is kept, while `Service Unavailable`, an empty phrase or
 * one of more than 96 characters gives undefined.
 */
function customReason(status: number, phrase: string): string | undefined {
  const isOwn =
    status === 503 &&
    /^[ -~]{1,96}$/.test(phrase) &&
    !/^(?:503(?:\s+service unavailable)?|service unavailable)$/i.test(phrase);
  return isOwn ? phrase : undefined;
}

const software: readonly (readonly [string, RegExp])[] = [
  ['ArvanCloud', /\barvan(?:cloud)?\b/i],
  ['Apache', /\bapache\b/i],
  ['nginx', /\bnginx\b/i],
  ['Cloudflare', /\bcloudflare\b/i],
];

function serverSoftware(text: string): string | undefined {
  return software.find(([, pattern]) => pattern.test(text))?.[0];
}
