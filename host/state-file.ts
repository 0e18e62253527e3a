import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { type JsonObject, parseObject } from '../app/base/json.ts';

/** What one of the phone's services remembers over a restart; nothing on a new phone. */
export function readState(file: string): JsonObject {
  try {
    return parseObject(readFileSync(file, 'utf8'));
  } catch {
    return {};
  }
}

/** Writes the file atomically. On a full disk it stays as it is, and the service goes on. */
export function writeState(file: string, state: object): void {
  try {
    writeFileSync(`${file}.new`, JSON.stringify(state), { mode: 0o600 });
    renameSync(`${file}.new`, file);
  } catch (error) {
    console.error(`${file} was not written:`, (error as Error).message);
  }
}
