/*
 * Reads, writes, lists and hashes files for the page. Each path goes through the data folder's
 * open before it is used, and the work runs inside attempt, which turns system errors into
 * HostError codes. Where a missing file is an answer and not a failure, nullWhenMissing looks for
 * the code that attempt has set, so it has to stand outside of it. Only the running digests are
 * remembered between calls.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { appendFile, lstat, mkdir, open, readdir, rename, rm, rmdir, truncate } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { HostCalls } from '../app/platform/contract.ts';
import { type FileEntry, HostError } from '../app/platform/platform.ts';
import type { DataFolder } from './data-folder.ts';

/** The application's own files. */
export function createFilesService(folder: DataFolder): HostCalls['files'] {
  const digests = new Map<number, AbortController>();
  return {
    length: (path) =>
      attempt(async () => {
        const found = await lstat(folder.open(path));
        return found.isFile() ? found.size : null;
      }).catch(nullWhenMissing),

    read: ({ path, offset, count }) =>
      attempt(async () => {
        await using file = await open(folder.open(path), 'r');
        // From a file of 10 bytes, offset 8 and count 5 give 2 bytes; offset 12 gives none.
        const left = Math.max(0, (await file.stat()).size - offset);
        const bytes = new Uint8Array(Math.min(count ?? left, left));
        let filled = 0;
        // One read may bring less than was asked; 0 means that the file has become shorter, and
        // what is filled so far is returned.
        while (filled < bytes.length) {
          const { bytesRead } = await file.read(bytes, filled, bytes.length - filled, offset + filled);
          if (bytesRead === 0) break;
          filled += bytesRead;
        }
        return bytes.subarray(0, filled);
      }),

    write: ({ path, bytes }) =>
      attempt(async () => {
        const target = folder.open(path);
        await mkdir(dirname(target), { recursive: true });
        const unfinished = join(folder.unfinished, randomUUID());
        try {
          await using file = await open(unfinished, 'wx', 0o600);
          await file.writeFile(bytes);
          // The content has to be on the disk before the rename, or a power cut could leave the
          // name with half a file. The rename then replaces an old file in one step.
          await file.sync();
          await rename(unfinished, target);
        } catch (error) {
          await rm(unfinished, { force: true });
          throw error;
        }
      }),

    append: ({ path, bytes }) =>
      attempt(async () => {
        await mkdir(dirname(folder.open(path)), { recursive: true });
        // The folder's open lets a path through only when it is already in its resolved form, so
        // the given one can be used here.
        await appendFile(path, bytes, { mode: 0o600 });
      }),

    truncate: ({ path, length }) => attempt(() => truncate(folder.open(path), length)),

    flush: (path) =>
      attempt(async () => {
        await using file = await open(folder.open(path), 'r+');
        await file.sync();
      }),

    rename: ({ from, to }) =>
      attempt(async () => {
        await mkdir(dirname(folder.open(to)), { recursive: true });
        await rename(folder.open(from), to);
      }),

    delete: (path) =>
      attempt(async () => {
        const target = folder.open(path);
        const found = await lstat(target).catch(() => undefined); // a missing one is no failure
        // rmdir takes only an empty folder; one with something in it is a failure.
        if (found?.isDirectory()) await rmdir(target);
        else await rm(target, { force: true });
      }),

    // A folder that is missing gives an empty list.
    list: (path) =>
      attempt(async () => {
        const entries: FileEntry[] = [];
        for (const name of (await readdir(folder.open(path))).sort()) {
          const found = await lstat(join(path, name)).catch(() => undefined); // gone since the listing
          if (!found) continue;
          const kind = found.isFile() ? 'file' : found.isDirectory() ? 'folder' : 'other';
          entries.push({ name, kind, bytes: found.size, modifiedAt: Math.floor(found.mtimeMs) });
        }
        return entries;
      }).catch((error) => nullWhenMissing(error) ?? []),

    sha256: ({ job, path }) =>
      attempt(async () => {
        const stop = new AbortController();
        digests.set(job, stop);
        try {
          const hash = createHash('sha256');
          // The file passes through in pieces of 1 MiB. An abort makes this reject, and the caller
          // gets 'failed'.
          await pipeline(createReadStream(folder.open(path), { highWaterMark: 1 << 20 }), hash, {
            signal: stop.signal,
          });
          return hash.digest('hex');
        } finally {
          digests.delete(job);
        }
      }),

    // A job that has ended is no longer in the map, so cancelling it does nothing.
    cancelSha256: async (job) => digests.get(job)?.abort(),
  };
}

const codes: Readonly<Record<string, string>> = {
  ENOENT: 'not_found',
  ENOSPC: 'no_space',
  EDQUOT: 'no_space',
};

/** Runs work on the disk; its failures get the codes that the page knows. */
export async function attempt<T>(work: () => Promise<T>): Promise<T> {
  try {
    // Without await here a rejection would pass the catch by.
    return await work();
  } catch (error) {
    if (error instanceof HostError) throw error;
    const { code = '', message } = error as NodeJS.ErrnoException;
    throw new HostError(codes[code] ?? 'failed', message);
  }
}

function nullWhenMissing(error: unknown): null {
  if (error instanceof HostError && error.code === 'not_found') return null;
  throw error;
}
