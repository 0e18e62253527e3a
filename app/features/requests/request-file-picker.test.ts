/*
 * Runs the request file picker on a test platform with real files in a folder of its own. One test
 * follows a chosen file from picking through reading in pieces to removal. The others have the
 * host name a path directly, to show which files are refused, and that a refused file is deleted
 * inside the attachment folder but left alone outside it.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { createRequestFilePicker } from './request-file-picker.ts';

function open() {
  const { platform, host, dispose } = createTestPlatform();
  onTestFinished(dispose);
  const { support } = host.folder;
  const folder = join(support, 'request-attachments');
  const put = (path: string, size: number) => writeFileSync(join(support, path), Buffer.alloc(size, 'x'));
  // Makes the host name this path as the picked file, relative to the support folder; without a
  // name, the property is left out altogether.
  const answer = (path: string, name?: string) =>
    host.channels.answer('ir.zelvora.app/files', {
      pickRequestFile: () => ({ path: join(support, path), ...(name !== undefined && { name }) }),
    });
  mkdirSync(folder);
  return { host, folder, put, answer, files: platform.files, picker: createRequestFilePicker(platform) };
}

test('a chosen file is read piece by piece, as long as it stays the same', async () => {
  const { host, folder, put, picker, files } = open();
  put('Board.ZIP', 70);
  host.phone.filesAtHand.push(join(host.folder.support, 'Board.ZIP'));
  // The limit is inclusive, 70 bytes against 70, and the upper-case ending matches 'zip'.
  const file = await picker.pick(['zip'], 70);
  if (!file) throw new Error('No file');
  expect(file).toMatchObject({ name: 'Board.ZIP', size: 70, state: 'local', offset: 0 });
  expect(file.sha256).toBe(await files.sha256(join(host.folder.support, 'Board.ZIP')));
  expect(file.path.startsWith(folder)).toBe(true);
  // From 60, ten bytes end exactly at 70; from 61 they would end at 71, past the file.
  expect(await picker.readChunk(file, 60, 10)).toHaveLength(10);
  await expect(picker.readChunk(file, 61, 10)).rejects.toThrow('Invalid upload range');
  // One more byte makes the file 71 long against the recorded 70, so even a range that was valid
  // before is refused.
  await files.append(file.path, Uint8Array.of(1));
  await expect(picker.readChunk(file, 0, 10)).rejects.toThrow('Attachment changed');
  expect(await picker.exists(file)).toBe(false);
  await picker.remove(file);
  // Removing a file that is already gone must resolve too.
  await picker.remove(file);
  expect(await files.list(folder)).toEqual([]);
});

// An empty file, one byte over the limit of 10, a type not asked for, and no name at all.
test.each([
  ['a.zip', 0, 'a.zip'],
  ['a.zip', 11, 'a.zip'],
  ['a.exe', 5, 'a.exe'],
  ['a.zip', 5, undefined],
])('%s with %d bytes, called %s, is refused and deleted', async (file, size, name) => {
  const { folder, put, answer, picker, files } = open();
  put(`request-attachments/${file}`, size);
  answer(`request-attachments/${file}`, name);
  await expect(picker.pick(['zip'], 10)).rejects.toThrow('File type or size is not allowed');
  expect(await files.list(folder)).toEqual([]);
});

test('a file elsewhere is refused and stays, also behind a link', async () => {
  const { folder, put, answer, picker, files } = open();
  put('secret.zip', 5);
  // Two ways out of the folder: a linked directory on the path, and a link in place of the file
  // itself.
  symlinkSync(join(folder, '..'), join(folder, 'link'));
  symlinkSync(join(folder, '../secret.zip'), join(folder, 'secret.zip'));
  for (const path of [
    'secret.zip',
    'request-attachments/link/secret.zip',
    'request-attachments/secret.zip',
  ]) {
    // Name and size would both pass here, so the refusal can come from the location alone.
    answer(path, 'a.zip');
    await expect(picker.pick(['zip'], 10)).rejects.toThrow('escaped its private directory');
  }
  expect(await files.length(join(folder, '../secret.zip'))).toBe(5);
});
