import { closeSync, openSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { onDatabase } from './damaged-file.ts';
import { closeFile } from './private-files.ts';

const busy = 5;

/**
 * Keeps others away until the given function is called; nothing when somebody else holds the lock and does not let
 * go of it in time. It is that of an open SQLite file, which the system takes back from a process however that ends.
 * Only the file's owner can open it: whoever could read it could hold the lock as well.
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

/** Keeps a data folder for one host; gives the way to let go of it. */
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
