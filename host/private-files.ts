import { chmodSync, mkdirSync, statSync } from 'node:fs';

/** A folder that only its owner can open, even when somebody else has made it. */
export function privateFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  // One that everybody may write to belongs to all, such as the one for temporary files.
  if ((statSync(path).mode & 0o1000) === 0) close(path, 0o700);
  return path;
}

/** Lets only its owner read a file that something else has made. */
export function closeFile(path: string): void {
  close(path, 0o600);
}

function close(path: string, mode: number): void {
  try {
    if ((statSync(path).mode & 0o077) !== 0) chmodSync(path, mode);
  } catch {
    // Some disks know no rights, and what belongs to somebody else can't be closed.
  }
}
