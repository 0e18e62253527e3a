/*
 * Times one download through the platform's http port and one by a plain fetch. Both count the
 * bytes they read, and a wrong count throws, so a broken download cannot pass for a fast one. The
 * first ends before the second begins, so they do not compete.
 */
import { createPagePlatform } from '../../../../app/platform/page-platform.ts';

const { http } = createPagePlatform();

async function throughPort(): Promise<number> {
  let bytes = 0;
  for await (const piece of (await http.send({ url: 'https://zelvora.example/file' })).body)
    bytes += piece.length;
  return bytes;
}

async function direct(address: string): Promise<number> {
  // An answer without a body leaves no reader and counts as 0 bytes.
  const reader = (await fetch(address)).body?.getReader();
  let bytes = 0;
  for (let piece = await reader?.read(); piece?.value; piece = await reader?.read())
    bytes += piece.value.length;
  return bytes;
}

async function time(load: () => Promise<number>, expected: number): Promise<number> {
  const began = performance.now();
  const bytes = await load();
  if (bytes !== expected) throw new Error(`${bytes} bytes came instead of ${expected}`);
  return performance.now() - began;
}

Object.assign(window, {
  /** Milliseconds of one download on each road. */
  compare: async (address: string, bytes: number) => ({
    port: await time(throughPort, bytes),
    direct: await time(() => direct(address), bytes),
  }),
});
