import { DatabaseSync } from 'node:sqlite';
import { DamagedFile, onDatabase } from './damaged-file.ts';
import { closeFile } from './private-files.ts';

const busy = 5;

/**
 * Opens a SQLite file for its owner alone, runs the first statements and makes sure that it is whole. A full disk has
 * no room for the file that several connections would share: there this one keeps all others away.
 */
export function openDatabase(file: string, statements: string): DatabaseSync {
  try {
    return open(file, `PRAGMA journal_mode = WAL; ${statements}`);
  } catch (error) {
    if (error instanceof DamagedFile || (error as { errcode?: number }).errcode === busy) throw error;
    return open(file, `PRAGMA locking_mode = EXCLUSIVE; PRAGMA journal_mode = WAL; ${statements}`);
  }
}

function open(file: string, statements: string): DatabaseSync {
  const database = new DatabaseSync(file, { timeout: 5000 });
  try {
    if (file !== ':memory:') closeFile(file);
    onDatabase(file, () => {
      database.exec(statements);
      const found = database.prepare('PRAGMA quick_check(1)').get()?.quick_check;
      if (found !== 'ok') throw new DamagedFile(file, String(found).replace(/\s+/g, ' '));
    });
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}
