/*
 * Reads a 32-byte key from the data folder or, when its file doesn't exist, drafts one in the
 * `unfinished` folder, links it into place and goes round the loop to read it back.
 */
import { randomBytes } from 'node:crypto';
import { closeSync, fsyncSync, linkSync, openSync, readFileSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { DamagedFile } from './damaged-file.ts';
import type { DataFolder } from './data-folder.ts';

const keyBytes = 32;

/** A random key, made once and kept as long as the data folder. Its file is written atomically. */
export function readKey({ path, unfinished }: DataFolder, name: string): Buffer {
  const file = join(path, name);
  for (;;) {
    try {
      const key = readFileSync(file);
      if (key.length === keyBytes) return key;
      throw new DamagedFile(file, `${key.length} bytes instead of ${keyBytes}`);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
    const draft = join(unfinished, name);
    const handle = openSync(draft, 'w', 0o600);
    writeSync(handle, randomBytes(keyBytes));
    fsyncSync(handle);
    closeSync(handle);
    // Linking fails when the name is taken, so a key that already stands there isn't replaced.
    linkSync(draft, file);
    rmSync(draft);
  }
}
