import type { LoopbackRequest } from './platform.ts';

/** What a header says, whatever the case of its name; several of one name are joined with ", ". */
export function headerOf({ headerList }: LoopbackRequest, name: string): string | undefined {
  const values = headerList.filter(([known]) => known.toLowerCase() === name).map(([, value]) => value);
  return values.length > 0 ? values.join(', ') : undefined;
}

export function isLoopbackAddress(address: string): boolean {
  return address === '::1' || /^(?:::ffff:)?127(?:\.[0-9]{1,3}){3}$/.test(address);
}

/** Whether the request asks to become a websocket, as RFC 6455 has it. */
export function isSocketUpgrade(request: LoopbackRequest): boolean {
  const connection = headerOf(request, 'connection')?.toLowerCase().split(',') ?? [];
  return (
    request.method === 'GET' &&
    connection.some((word) => word.trim() === 'upgrade') &&
    headerOf(request, 'upgrade')?.toLowerCase() === 'websocket' &&
    headerOf(request, 'sec-websocket-version') === '13' &&
    /^[+/0-9A-Za-z]{22}==$/.test(headerOf(request, 'sec-websocket-key') ?? '')
  );
}
