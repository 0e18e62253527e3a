const defaultValidityMs = 7 * 24 * 3_600_000;

/** Until when a cached picture is fresh, by the headers it came with; nothing when it may not be kept. */
export function freshUntil(headers: ReadonlyMap<string, string>, receivedAt: number): number | undefined {
  const rule = headers.get('cache-control')?.toLowerCase() ?? '';
  if (/\bno-store\b/.test(rule)) return undefined;
  if (/\bno-cache\b/.test(rule)) return receivedAt;
  const maxAge = /\bmax-age=([0-9]{1,10})\b/.exec(rule)?.[1];
  return receivedAt + (maxAge === undefined ? defaultValidityMs : Number(maxAge) * 1000);
}
