import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { onDatabase } from './damaged-file.ts';

const busy = 5;

/**
 * Keeps a data folder for one host; gives the way to let go of it. It is the lock of an open SQLite file, which
 * the system takes back from a process however that ends.
 */
export function lockFolder(folder: string): () => void {
  const file = join(folder, 'lock.db');
  const lock = new DatabaseSync(file);
  try {
    onDatabase(file, () => lock.exec('BEGIN EXCLUSIVE'));
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode !== busy) throw error;
    throw new Error(`Another host already keeps its data in ${folder}`);
  }
  return () => lock.close();
}
