import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { Files } from '../../platform/platform.ts';
import { DeltaWorker } from './delta-worker.ts';
import { runDeltaJob } from './run-delta-job.ts';

const digest = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
const base = Buffer.from(Array.from({ length: 70_000 }, (_, index) => (index * 31 + (index >> 8)) % 251));
const end = Buffer.of(255);

function copy(offset: number | bigint, length: number): Buffer {
  const record = Buffer.alloc(13);
  record.writeBigUInt64LE(BigInt(offset), 1);
  record.writeUInt32LE(length, 9);
  return record;
}

function insert(bytes: Buffer, length = bytes.length): Buffer {
  const head = Buffer.alloc(5, 1);
  head.writeUInt32LE(length, 1);
  return Buffer.concat([head, bytes]);
}

interface Patch {
  readonly records: readonly Buffer[];
  readonly header?: object;
  readonly headerLength?: number;
  readonly magic?: string;
  readonly pack?: (bytes: Buffer) => Buffer;
}

/** Applies a patch that should give `target`; with `ownFiles` the worker must do without the page's. */
async function open(target: Buffer, { ownFiles = false } = {}) {
  const { platform, host, dispose } = createTestPlatform();
  onTestFinished(dispose);
  const path = (name: string) => join(host.folder.updates, name);
  await writeFile(path('base'), base);
  const worker = ownFiles
    ? new DeltaWorker({} as Files, new FakeClock(), ({ job, port }) => {
        void runDeltaJob(job, port, platform.files);
        return () => port.close();
      })
    : new DeltaWorker(platform.files, new FakeClock());
  const apply = async ({ records, header, headerLength, magic = 'ZVLD1\r\n\0', pack = gzipSync }: Patch) => {
    const versions = { from_version_code: 1, to_version_code: 2, package: 'p' };
    const sizes = { base_bytes: base.length, target_bytes: target.length };
    const digests = { base_sha256: digest(base), target_sha256: digest(target) };
    const text = JSON.stringify({ ...versions, ...sizes, ...digests, ...header });
    const length = Buffer.alloc(4);
    const written = Buffer.from(headerLength ? text.padEnd(headerLength) : text);
    length.writeUInt32LE(headerLength === 0 ? 0 : written.length);
    const patch = pack(Buffer.concat([Buffer.from(magic, 'latin1'), length, written, ...records]));
    await writeFile(path('patch'), patch);
    const told: number[] = [];
    const outcome = await worker
      .run(
        {
          operation: 'apply',
          basePath: path('base'),
          patchPath: path('patch'),
          outputPath: path('output'),
          package: 'p',
          fromVersionCode: 1,
          toVersionCode: 2,
          baseSha256: digest(base),
          targetSha256: digest(target),
          targetBytes: target.length,
          patchBytes: patch.length,
          patchSha256: digest(patch),
        },
        (bytes) => told.push(bytes),
      )
      .then(
        () => 'done',
        (error: Error) => error.message,
      );
    return { outcome, told };
  };
  return { apply, path, worker };
}

test.each([
  ["the page's files", false],
  ['files of its own', true],
])('a package is rebuilt byte for byte from copies and new bytes, with %s', async (_, ownFiles) => {
  const fresh = Buffer.from('new bytes');
  const target = Buffer.concat([base.subarray(4464), fresh, base.subarray(0, 65_536), base.subarray(10, 20)]);
  const { apply, path } = await open(target, { ownFiles });
  const records = [copy(4464, 65_536), insert(fresh), copy(0, 65_536), copy(10, 10), end];
  expect(await apply({ records, headerLength: 4096 })).toEqual({
    outcome: 'done',
    told: [65_536, target.length],
  });
  expect((await readFile(path('output'))).equals(target)).toBe(true);
  const named = (bytes: Buffer) => {
    const packed = gzipSync(bytes);
    packed[3] = 8;
    return Buffer.concat([packed.subarray(0, 10), Buffer.from('name\0'), packed.subarray(10)]);
  };
  expect((await apply({ records, pack: named })).outcome).toBe('done');
});

test('a patch that breaks any rule gives no package', async () => {
  const target = base.subarray(0, 65_537);
  const { apply, path } = await open(Buffer.from(target));
  const whole = [copy(0, 65_536), copy(65_536, 1)];
  const broken: Readonly<Record<string, Patch>> = {
    'one byte short': { records: [copy(0, 65_536), end] },
    'a byte after the end': { records: [...whole, end, end] },
    'no end': { records: whole },
    'an unknown record': { records: [...whole, Buffer.of(2)] },
    'a record too long': { records: [copy(0, 65_537), end] },
    'an empty record': { records: [copy(0, 0), ...whole, end] },
    'a negative place': { records: [copy(2n ** 63n, 65_536), copy(0, 1), end] },
    'past the old package': { records: [copy(base.length - 65_535, 65_536), copy(0, 1), end] },
    'more than the package': { records: [...whole, copy(0, 1), end] },
    'an insert without its bytes': { records: [copy(0, 65_536), insert(Buffer.alloc(0), 1)] },
    'other bytes': { records: [copy(1, 65_536), copy(0, 1), end] },
    'no header': { records: [...whole, end], headerLength: 0 },
    'a long header': { records: [...whole, end], headerLength: 4097 },
    'another package': { records: [...whole, end], header: { package: 'q' } },
    'another version': { records: [...whole, end], header: { to_version_code: '2' } },
    'another magic': { records: [...whole, end], magic: 'ZVLD2\r\n\0' },
    'no compression': { records: [...whole, end], pack: (bytes) => bytes },
    'a cut stream': { records: [...whole, end], pack: (bytes) => gzipSync(bytes).subarray(0, -12) },
  };
  for (const [name, patch] of Object.entries(broken)) {
    expect((await apply(patch)).outcome, name).toBe('Invalid delta patch');
    expect(existsSync(path('output')), name).toBe(false);
  }
  expect((await apply({ records: [...whole, end] })).outcome).toBe('done');
});

test('a worker that is told to stop and says nothing is ended, also when its time is over', async () => {
  const { platform, dispose } = createTestPlatform();
  onTestFinished(dispose);
  const clock = new FakeClock();
  let ended = 0;
  const worker = new DeltaWorker(platform.files, clock, () => () => ended++);
  const run = () => worker.run({ operation: 'inspect', path: '/a' }).catch((error: Error) => error.message);
  const first = run();
  await expect(worker.run({ operation: 'inspect', path: '/a' })).rejects.toThrow('Worker is already active');
  worker.cancel();
  await clock.advance(5000);
  expect([await first, ended]).toEqual(['Cancelled', 1]);
  const second = run();
  await clock.advance(300_000);
  await settle();
  await clock.advance(5000);
  expect([await second, ended]).toEqual(['Update preparation timed out', 2]);
});
