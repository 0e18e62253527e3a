import type { Clock } from '../../base/clock.ts';
import { ConnectionError, FormatError, TimeoutError } from '../../base/errors.ts';
import { decodeUtf8, isJsonObject, parseJson } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { HostError, type HttpHead, type Platform } from '../../platform/platform.ts';

const headLimit = 20_000;
/** The longest time without a byte. */
const gapLimit = 30_000;
const progressStep = 262_144;
const longestRecord = 4096;
const resumeRecord = '.http.json';

export interface FileRequest {
  readonly url: string;
  /** Its exact size. */
  readonly total: number;
  /** Where its bytes are gathered. */
  readonly part: string;
  /** Ends the request, for the reason given. */
  readonly client: AbortController;
  /** Fails when the file is not wanted any more. */
  readonly check: () => void;
  readonly progress: (bytes: number, wroteBytes: boolean) => void;
}

/** Resumable download of a file of known size: it goes on if the server still has the same version. */
export class ResumableFiles {
  private readonly _platform: Pick<Platform, 'http' | 'files'>;
  private readonly _clock: Clock;

  constructor(platform: Pick<Platform, 'http' | 'files'>, clock: Clock) {
    this._platform = platform;
    this._clock = clock;
  }

  static recordOf(part: string): string {
    return part + resumeRecord;
  }

  /** Deletes what has arrived, with the note of its version. */
  async discard(part: string): Promise<void> {
    await this._platform.files.delete(part);
    await this._platform.files.delete(ResumableFiles.recordOf(part));
  }

  async fetch(request: FileRequest): Promise<void> {
    const { total, part } = request;
    const { files } = this._platform;
    let start = (await files.length(part)) ?? 0;
    let etag: string | undefined;
    if (start > 0 && start < total) {
      etag = await this._storedTag(request);
      if (etag === undefined) {
        await files.delete(part);
        start = 0;
      }
    }
    request.check();
    if (start !== total) await this._download(request, start, etag);
  }

  /** Asks for what is missing after the first `start` bytes, which are of the version with this tag. */
  private async _download(request: FileRequest, start: number, etag: string | undefined): Promise<void> {
    const { url, total, part, client, check, progress } = request;
    const ending = new AbortController();
    const end = () => ending.abort(client.signal.reason);
    let silence = this._clock.after(headLimit, () =>
      ending.abort(new TimeoutError('The update server is silent')),
    );
    const hear = () => {
      silence.cancel();
      silence = this._clock.after(gapLimit, () =>
        ending.abort(new TimeoutError('The update stopped coming')),
      );
    };
    let isComing = false;
    let reported = -progressStep;
    const count = (bytes: number) => {
      if (bytes === reported || (bytes !== total && bytes - reported < progressStep)) return;
      reported = bytes;
      progress(bytes, true);
    };
    if (client.signal.aborted) end();
    client.signal.addEventListener('abort', end);
    try {
      const { written } = await this._platform.http.download(
        {
          url,
          headers: {
            'Accept-Encoding': 'identity',
            ...(etag !== undefined && { Range: `bytes=${start}-`, 'If-Range': etag }),
          },
          signal: ending.signal,
        },
        part,
        {
          offset: start,
          limit: total,
          accept: async (head) => {
            silence.cancel();
            check();
            start = await this._judge(head, request, start, etag);
            progress(start, false);
            await this._begin(head, request, start);
            check();
            isComing = true;
            hear();
          },
          progress: (bytes) => {
            hear();
            try {
              check();
              if (bytes > 0) count(start + bytes);
            } catch (error) {
              ending.abort(error);
            }
          },
        },
      );
      ending.signal.throwIfAborted();
      check();
      if (start + written !== total) throw new FormatError('Incomplete APK');
    } catch (error) {
      ending.signal.throwIfAborted(); // why it was ended says more than that it ended
      if (error instanceof HostError && error.code === 'too_long') throw new FormatError('Oversized APK');
      throw isComing && error instanceof ConnectionError ? new FormatError('Incomplete APK') : error;
    } finally {
      silence.cancel();
      client.signal.removeEventListener('abort', end);
    }
  }

  /** Where the body of an answer belongs in the file; fails when it is not the rest of the very file. */
  private async _judge(
    { status, headers }: HttpHead,
    { part, total }: FileRequest,
    start: number,
    etag: string | undefined,
  ): Promise<number> {
    const continues =
      status === 206 &&
      start > 0 &&
      etag !== undefined &&
      strongEtag(headers.get('etag')) === etag &&
      headers.get('content-range') === `bytes ${start}-${total - 1}/${total}`;
    if (status !== 200 && !continues) {
      if (status === 206 || status === 416) await this.discard(part);
      throw new ConnectionError('Invalid update response');
    }
    const offset = continues ? start : 0;
    const declared = headers.get('content-length') ?? '';
    if (!/^[0-9]+$/.test(declared) || Number(declared) !== total - offset)
      throw new FormatError('Unexpected APK size');
    if ((headers.get('content-encoding') ?? 'identity').toLowerCase() !== 'identity')
      throw new FormatError('Transformed APK representation');
    return offset;
  }

  /** Notes which version is coming. Bytes of an older one must never lie under the new one's tag. */
  private async _begin(
    { headers }: HttpHead,
    { url, total, part }: FileRequest,
    start: number,
  ): Promise<void> {
    const { files } = this._platform;
    if (start === 0) await files.delete(part);
    const record = ResumableFiles.recordOf(part);
    const etag = strongEtag(headers.get('etag'));
    if (etag === undefined) await files.delete(record);
    else await files.write(record, encodeUtf8(JSON.stringify({ url, total, etag })));
  }

  /** The version of which a part is here; nothing when that is not sure. */
  private async _storedTag({ part, url, total }: FileRequest): Promise<string | undefined> {
    const { files } = this._platform;
    const file = ResumableFiles.recordOf(part);
    const length = await files.length(file);
    if (length === undefined || length > longestRecord) return undefined;
    const record = parseJson(decodeUtf8(await files.read(file)) ?? '');
    if (!isJsonObject(record) || Object.keys(record).length !== 3) return undefined;
    return record.url === url && record.total === total ? strongEtag(record.etag) : undefined;
  }
}

/** A tag that stands for exactly these bytes. */
function strongEtag(tag: unknown): string | undefined {
  return typeof tag === 'string' && tag.length <= 512 && /^"[\x21\x23-\x7e]+"$/.test(tag) ? tag : undefined;
}
