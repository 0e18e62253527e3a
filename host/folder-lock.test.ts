/*
 * Checks a lock file's permissions, and that a lock holds against a second taker until it is let
 * go or its process is killed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { takeLock } from './folder-lock.ts';
import { atEnd } from './test-scene.testing.ts';

function place(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-lock-'));
  atEnd(() => rmSync(folder, { recursive: true, force: true }));
  return join(folder, 'lock');
}

test('nobody else can open the lock, and so hold it, whoever has made the file', () => {
  const file = place();
  const letGo = takeLock(file);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(takeLock(file)).toBeUndefined();
  letGo?.();
  // Stands for a file that was made with wider rights; the next takeLock has to narrow them again.
  chmodSync(file, 0o644);
  takeLock(file)?.();
  expect(statSync(file).mode & 0o777).toBe(0o600);
});

test('the lock of a killed process opens by itself', async () => {
  const file = place();
  const program = `
    import { takeLock } from '${join(import.meta.dirname, 'folder-lock.ts')}';
    takeLock('${file}');
    console.log('taken');
    setInterval(() => undefined, 1000);
  `;
  const holder = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  atEnd(() => holder.kill('SIGKILL'));
  // The output comes after the lock is taken, so the try below cannot be too early.
  await once(holder.stdout, 'data');
  expect(takeLock(file)).toBeUndefined();
  holder.kill('SIGKILL');
  // kill only sends the signal; the lock is sure to be free once the process has ended.
  await once(holder, 'exit');
  const letGo = takeLock(file);
  expect(letGo).toBeDefined();
  letGo?.();
});
