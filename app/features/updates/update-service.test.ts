/*
 * Drives UpdateService against a real sample shop and a real folder on the disk. Each test opens
 * its own scene, plans faults on the shop's routes or puts files in the folder, then judges by the
 * returned path, the files left behind and the progress that was reported. The scene offers the
 * release twice: as found, with its patch, and as a candidate without patches.
 */
import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { UpdateCandidate } from './background-update-status.ts';
import { canonicalManifest, openUpdateScene } from './update-scene.testing.ts';
import { type UpdateProgress, UpdateService } from './update-service.ts';

async function open(bytes?: number) {
  const scene = await openUpdateScene(bytes === undefined ? {} : { bytes });
  const service = new UpdateService(scene.platform);
  const found = await service.check(canonicalManifest);
  if (!found) throw new Error('No release');
  // Without its patches, so that the whole package comes.
  const candidate: UpdateCandidate = { ...found, deltas: [] };
  const folder = scene.host.folder.updates;
  const package_ = join(folder, `zelvora-2-${candidate.sha256}.apk`);
  const files = () => readdirSync(folder).filter((name) => name !== 'service');
  return { ...scene, service, found, candidate, folder, package_, files };
}

test('a release is found, and its package comes whole', async () => {
  const { service, found, candidate, package_, files, releases } = await open();
  expect(found).toMatchObject({ versionCode: 2, versionName: '0.2.0', bytes: 700_000 });
  expect([found.deltas.length, found.releaseNotes?.highlights.length]).toEqual([1, 3]);
  const told: UpdateProgress[] = [];
  expect(await service.prepare(candidate, (progress) => told.push(progress))).toBe(package_);
  expect((await readFile(package_)).equals(releases.package(2).bytes)).toBe(true);
  expect(files()).toEqual([`zelvora-2-${candidate.sha256}.apk`]);
  expect(told[0]).toEqual({ phase: 'downloading', progress: 0, total: 700_000, wroteBytes: false });
  // The last entry comes from the digest check, which reports once before it starts, so the end of
  // the download is the one before it.
  expect(told.at(-2)).toEqual({ phase: 'downloading', progress: 700_000, total: 700_000, wroteBytes: true });
  expect(told.at(-1)?.phase).toBe('verifying');
});

test('one lost request does not hide a release, neither here nor from the phone', async () => {
  const { service, shop, updates } = await open();
  // The fault breaks one request; check asks once more, and that second answer carries the
  // release.
  shop.faults.plan('GET /app-api/release/manifest', { kind: 'break' });
  expect((await service.check(canonicalManifest))?.versionCode).toBe(2);
  updates.conditions.metered = true;
  updates.configure(canonicalManifest);
  shop.faults.plan('GET /app-api/release/manifest', { kind: 'break' });
  await updates.check();
  expect((await updates.status()).phase).toBe('awaiting_metered_consent');
});

test('a download that broke goes on where it ended, in the same version only', async () => {
  const { service, candidate, shop, package_, folder, files } = await open();
  const prepare = async () => {
    const starts: number[] = [];
    // A report without written bytes tells where a download begins, so the first one is the offset
    // it resumed from: 0 for a new start.
    const listen = ({ phase, progress, wroteBytes }: UpdateProgress) =>
      phase === 'downloading' && !wroteBytes && starts.push(progress);
    const outcome = await service.prepare(candidate, listen).catch((error: Error) => error.message);
    return { outcome, start: starts[0] };
  };
  const part = `${package_}.part`;
  shop.faults.plan('GET /apps/zelvora/*', { kind: 'cut-body', bytes: 300_000 });
  expect((await prepare()).outcome).toBe('Incomplete APK');
  const arrived = (await readFile(part)).length;
  expect(arrived).toBeGreaterThan(0);
  expect(await prepare()).toEqual({ outcome: package_, start: arrived });

  // Whatever is not surely a part of this version begins anew.
  const url = candidate.apkUrl;
  // No record, broken JSON, a total of 1 instead of 700,000, and a weak etag, which does not
  // promise identical bytes.
  for (const record of [
    undefined,
    '{',
    { url, total: 1, etag: '"a"' },
    { url, total: 700_000, etag: 'W/"a"' },
  ]) {
    // The package of the round before must go too: with it in place prepare would only verify it,
    // and start would be undefined.
    for (const name of files()) rmSync(join(folder, name));
    // Four bytes, so a wrong resumption would show as start 4.
    writeFileSync(part, 'half');
    if (record)
      writeFileSync(`${part}.http.json`, typeof record === 'string' ? record : JSON.stringify(record));
    expect(await prepare(), JSON.stringify(record)).toEqual({ outcome: package_, start: 0 });
  }
});

test('nothing unchecked is handed over', async () => {
  const { service, candidate, package_, files } = await open();
  // Zeros of the right length: a wrong length would be deleted and fetched again without ever
  // reaching the digest check.
  writeFileSync(package_, Buffer.alloc(candidate.bytes));
  await expect(service.prepare(candidate, () => undefined)).rejects.toThrow('Cached APK digest mismatch');
  // The digest is part of the file name, so this downloads everything under another name and fails
  // only at the end.
  const other = { ...candidate, sha256: 'a'.repeat(64) };
  await expect(service.prepare(other, () => undefined)).rejects.toThrow('APK digest mismatch');
  await expect(service.prepare({ ...candidate, bytes: 699_999 }, () => undefined)).rejects.toThrow(
    'Unexpected APK size',
  );
  const elsewhere = { ...candidate, apkUrl: 'https://elsewhere.example/a.apk' };
  await expect(service.prepare(elsewhere, () => undefined)).rejects.toThrow('Untrusted update host');
  expect(files().filter((name) => name.endsWith('.apk'))).toEqual([]);
});

test('a cancelled download keeps what it has until it is discarded', async () => {
  const { service, candidate, package_, folder, files } = await open(20_000_000);
  // This name fits the pattern of the service's own files and is tidied away as an older release;
  // notes.txt does not fit and must survive.
  writeFileSync(join(folder, 'zelvora-1.apk'), 'old');
  writeFileSync(join(folder, 'notes.txt'), 'mine');
  let second: Promise<unknown> | undefined;
  // The listener runs inside the first preparation. Cancelling only marks that run as stale, and
  // it stays active until it has settled, so a second one started here is refused.
  const first = service.prepare(candidate, ({ wroteBytes }) => {
    if (!wroteBytes || second) return;
    service.cancel();
    second = service.prepare(candidate, () => undefined).catch((error: Error) => error.message);
  });
  await expect(first).rejects.toThrow('Cancelled');
  expect(await second).toBe('An update operation is already active');
  expect(files()).toContain(`zelvora-2-${candidate.sha256}.apk.part`);
  await service.discardPartial(candidate);
  expect(files()).toEqual(['notes.txt']);
  expect(await service.prepare(candidate, () => undefined)).toBe(package_);
});

test('a small patch makes the package out of the installed one', async () => {
  const { service, found, package_, files, releases, shop } = await open();
  const told: UpdateProgress[] = [];
  const prepare = () => service.prepare(found, (progress) => told.push(progress));
  expect(await prepare()).toBe(package_);
  expect((await readFile(package_)).equals(releases.package(2).bytes)).toBe(true);
  expect(files()).toEqual([`zelvora-2-${found.sha256}.apk`]);
  // The total tells which file was coming: the patch and the whole package differ in size.
  const downloaded = told.filter(({ phase }) => phase === 'downloading').map(({ total }) => total);
  expect(new Set(downloaded)).toEqual(new Set([found.deltas[0]?.bytes]));

  // Removes the package and prepares it again; true when any download had the size of the whole
  // package.
  const cameWhole = async () => {
    rmSync(package_);
    // Emptied in place, because the listener keeps pushing to this same array.
    told.length = 0;
    expect(await prepare()).toBe(package_);
    return told.some(({ phase, total }) => phase === 'downloading' && total === found.bytes);
  };
  // A weak line loses requests and breaks answers off: still only the patch comes.
  shop.faults.plan('GET /apps/zelvora/*', { kind: 'break' }, 2);
  expect(await cameWhole()).toBe(false);
  shop.faults.plan('GET /apps/zelvora/*', { kind: 'cut-body', bytes: 2000 }, 4);
  expect(await cameWhole()).toBe(false);
  // Where there is no patch to be had, the package comes.
  shop.faults.plan('GET /apps/zelvora/*', { kind: 'refuse', status: 500 }, 3);
  // The whole package comes from the same route, so the refusals must have run out before it can
  // arrive.
  expect(await cameWhole()).toBe(true);
});

test('a cancelled rebuild keeps its patch and leaves nothing half-made', async () => {
  const { service, found, package_, files } = await open(20_000_000);
  // Progress above 0 in this phase comes only from applying the patch, so the patch is complete by
  // the time of the cancel.
  const rebuild = service.prepare(found, ({ phase, progress }) => {
    if (phase === 'preparing' && progress > 0) service.cancel();
  });
  await expect(rebuild).rejects.toThrow('Cancelled');
  // After a cancel the service stops before it would discard a spent patch, while the half-built
  // output is deleted in any case. Only the patch and its download record remain.
  const patch = `zelvora-2-${found.sha256}.apk.${found.deltas[0]?.sha256}.zvl.gz.part`;
  expect(files()).toEqual([patch, `${patch}.http.json`]);
  expect(await service.prepare(found, () => undefined)).toBe(package_);
});
