/*
 * Starts the program in a process of its own, because reading these words ends the process, and
 * checks its exit status and its single line.
 */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';

test.each([
  ['--help', 0],
  ['--prot', 1],
  ['--port=abc', 1],
])('whoever starts the application with %s gets one line', (word, status) => {
  const program = join(import.meta.dirname, 'main.ts');
  const ended = spawnSync(process.execPath, [program, word], { encoding: 'utf8' });
  expect(ended.status).toBe(status);
  expect((ended.stdout + ended.stderr).trim().split('\n')).toHaveLength(1);
});
