import { type Clock, systemClock } from '../base/clock.ts';
import { FormatError } from '../base/errors.ts';
import { parseInteger } from '../base/json.ts';
import { within } from '../base/time-limit.ts';
import type { HttpResponse } from '../platform/platform.ts';

/** Whether the body is compressed: the declared length then says nothing about what comes out of it. */
export function isCompressed(headers: ReadonlyMap<string, string>): boolean {
  const encoding = headers.get('content-encoding');
  return encoding !== undefined && encoding.toLowerCase() !== 'identity';
}

/**
 * The whole body of a response, never more than `maxBytes` of it and never longer than `timeout`
 * (milliseconds). Whatever goes wrong, the transfer is ended before the failure is told.
 */
export async function readBounded(
  response: Pick<HttpResponse, 'headers' | 'body' | 'cancel'>,
  maxBytes: number,
  { timeout = 25_000, clock = systemClock }: { timeout?: number; clock?: Clock } = {},
): Promise<Uint8Array> {
  const { headers } = response;
  try {
    const declared = parseInteger(headers.get('content-length') ?? '') ?? 0;
    if (declared > maxBytes && !isCompressed(headers)) throw tooLarge();
    return await within(clock, timeout, collect(response.body, maxBytes), 'Response body timed out');
  } catch (error) {
    response.cancel();
    throw error;
  }
}

/** All of a body in one piece. */
export async function collect(body: AsyncIterable<Uint8Array>, maxBytes: number): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of body) {
    length += chunk.length;
    if (length > maxBytes) throw tooLarge();
    chunks.push(chunk);
  }
  if (chunks.length === 1 && chunks[0]) return chunks[0];
  const whole = new Uint8Array(length);
  let at = 0;
  for (const chunk of chunks) {
    whole.set(chunk, at);
    at += chunk.length;
  }
  return whole;
}

function tooLarge(): FormatError {
  return new FormatError('Response exceeded its size limit');
}
