import { closeSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { onDatabase } from './damaged-file.ts';
import { closeFile } from './private-files.ts';

const busy = 5;

/**
 * Lock between processes, on a file. Returns the function that unlocks it, or nothing when somebody else holds it for
 * longer than the time-out. It is the lock of an open SQLite file, which the system releases however a process ends.
 * Only the file's owner can open it: whoever could read it could also hold the lock.
 */
export function takeLock(file: string, timeout = 0): (() => void) | undefined {
  makePrivate(file);
  const lock = new DatabaseSync(file, { timeout });
  try {
    // Nothing is ever written, so that a full disk has room for it.
    onDatabase(file, () => lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE'));
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode !== busy) throw error;
    return undefined;
  }
  return () => lock.close();
}

/** Locks a data folder for one host. Returns the function that unlocks it. */
export function lockFolder(folder: string): () => void {
  const letGo = takeLock(join(folder, 'lock.db'));
  if (!letGo) throw new Error(`Another host already keeps its data in ${folder}`);
  return letGo;
}

/** Never opens a file that is there: to close it again would let go of a lock that this process holds. */
function makePrivate(file: string): void {
  try {
    closeSync(openSync(file, 'wx', 0o600));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    closeFile(file);
  }
}
