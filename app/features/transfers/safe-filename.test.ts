/*
 * Checks `safeFilename` with fixed examples, with names too long for the disk and with random
 * names put together from awkward pieces.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { utf8Length } from '../../base/utf8.ts';
import { safeFilename } from './safe-filename.ts';

test.each([
  ['  a/b:c?.pdf. ', 'a-b-c-.pdf'],
  ['...', 'download'],
  ['../../etc/passwd', '..-..-etc-passwd'],
  ['CON.txt', 'file-CON.txt'],
  ['console.txt', 'console.txt'],
  ['Download.PART', 'download-file.part'],
  ['راهنمای برد.pdf', 'راهنمای برد.pdf'],
  [`${'a'.repeat(200)}.pdf`, `${'a'.repeat(156)}.pdf`],
])('%j is kept as %j', (name, expected) => {
  expect(safeFilename(name)).toBe(expected);
});

test('a long Persian name fits on the disk and keeps its ending', () => {
  const name = safeFilename(`${'ب'.repeat(200)}.pdf`);
  expect(name.endsWith('ب.pdf')).toBe(true);
  // The last 160 characters are 156 letters and `.pdf`, or 316 bytes. Letters of two bytes go
  // until 125 are left: 125 * 2 + 4 = 254, as 126 would make 256.
  expect(utf8Length(name)).toBe(254);
  // No half character at the beginning.
  expect(safeFilename(`${'🔌'.repeat(100)}a.pdf`).isWellFormed()).toBe(true);
});

test('a name that was made safe stays as it is, so that the file is found again', () => {
  // Two runs of 79 letters nearly fill the 160 characters, so cutting can bring a space, a
  // reserved name or half an emoji to the front.
  const part = fc.constantFrom(' ', '.', '\u00a0', '/', 'ب', 'con.', 'download.part', 'a'.repeat(79), '🔌');
  const long = fc.array(part, { maxLength: 9 }).map((parts) => parts.join(''));
  void fc.assert(
    fc.property(long, (name) => {
      const safe = safeFilename(name);
      expect(safeFilename(safe)).toBe(safe);
    }),
  );
});

test('application packages are refused', () => {
  expect(() => safeFilename('new.APK ')).toThrow('Application updates use the verified update flow');
});
