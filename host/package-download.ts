import { createHash } from 'node:crypto';
import { createReadStream, readFileSync } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { UpdateCandidate } from '../app/features/updates/background-update-status.ts';
import { HostError } from '../app/platform/platform.ts';
import { type Network, readTarget } from './network.ts';

/** What a package that is on its way tells. */
interface Progress {
  /** It comes from this byte on, in the version with this name. */
  readonly onBegin: (offset: number, etag: string | null) => void;
  readonly onBytes: (received: number, bytesPerSecond: number) => void;
}

interface PackageDownload extends Progress {
  readonly network: Network;
  readonly candidate: UpdateCandidate;
  /** Where the package is put together, how much of it lies there, and of which version. */
  readonly file: string;
  readonly start: number;
  readonly etag: string | null;
  /** How fast it may come, asked again for every piece. */
  readonly bytesPerSecond: () => number;
  readonly signal: AbortSignal;
}

/** Adds what is missing to the first bytes of a package, if the server still has the same one. */
export async function downloadPackage(download: PackageDownload): Promise<void> {
  const { network, candidate, file: path, start, etag, signal } = download;
  const isRest = etag !== null && start > 0 && start < candidate.bytes;
  const answer = await askShop(
    network,
    candidate.apkUrl,
    isRest ? { Range: `bytes=${start}-`, 'If-Range': etag } : {},
  );
  signal.throwIfAborted();
  const offset = answer.statusCode === 206 && answer.headers.etag === etag ? start : 0;
  if (answer.statusCode !== 200 && offset === 0) throw new HostError('download_unavailable');
  await using file = await open(path, offset > 0 ? 'r+' : 'w', 0o600);
  await file.truncate(offset);
  signal.throwIfAborted();
  download.onBegin(offset, answer.headers.etag ?? null);
  const began = performance.now();
  let received = offset;
  for await (const chunk of answer as AsyncIterable<Buffer>) {
    signal.throwIfAborted();
    if (received + chunk.length > candidate.bytes) throw new HostError('apk_invalid');
    await file.write(chunk, 0, chunk.length, received);
    signal.throwIfAborted();
    received += chunk.length;
    const took = performance.now() - began;
    const early = Math.max(0, ((received - offset) / download.bytesPerSecond()) * 1000 - took);
    const speed = ((received - offset) * 1000) / (took + early);
    download.onBytes(received, Math.round(speed));
    if (early > 20) await new Promise((resolve) => setTimeout(resolve, early));
  }
  signal.throwIfAborted();
}

/** Whether a file is the very package that the release names. */
export async function isPackage(path: string, { bytes, sha256 }: UpdateCandidate): Promise<boolean> {
  if ((await lengthOf(path)) !== bytes) return false;
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex') === sha256;
}

/** The same, answered before anything else can happen to the file. */
export function isPackageNow(path: string, { bytes, sha256 }: UpdateCandidate): boolean {
  try {
    const found = readFileSync(path);
    return found.length === bytes && createHash('sha256').update(found).digest('hex') === sha256;
  } catch {
    return false; // it is gone
  }
}

export function askShop(
  network: Network,
  url: string,
  headers: Readonly<Record<string, string>>,
): Promise<IncomingMessage> {
  const { authority, host, port, path } = readTarget(url, 'https');
  const ask = () =>
    new Promise<IncomingMessage>((resolve, reject) => {
      request({
        agent: network.agent,
        host,
        port,
        path,
        headers: { Host: authority, 'Accept-Encoding': 'identity', ...headers },
      })
        .on('response', resolve)
        .on('error', reject)
        .end();
    });
  return ask().catch(ask); // a weak line loses single requests
}

export async function lengthOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0, // there is none
  );
}
