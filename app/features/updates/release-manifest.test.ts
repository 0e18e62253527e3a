import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { BackgroundUpdateStatus } from './background-update-status.ts';
import { DirectUpdateConfiguration } from './direct-update-configuration.ts';
import { readReleaseManifest } from './release-manifest.ts';
import { ReleaseNotes } from './release-notes.ts';

const shop = 'https://zelvora.example';
const digest = 'a'.repeat(64);
const delta = {
  algorithm: 'zelvora-copy-v1+gzip',
  from_version_code: 1,
  from_sha256: digest,
  sha256: digest,
  bytes: 10,
  url: `${shop}/p`,
};
const manifest = {
  package: 'ir.zelvora.app',
  version_code: 5,
  min_sdk: 26,
  bytes: 1000,
  sha256: digest,
  apk_url: `${shop}/a.apk`,
};
const read = (change: JsonObject, versionCode = 1) => {
  const value = { ...manifest, ...change };
  const phone = { packageName: 'ir.zelvora.app', versionCode, sdkInt: 30 };
  return readReleaseManifest(value, ReleaseNotes.fromManifest(value), phone);
};
const note = (text: string, kind = 'fix') => ({ kind, text });
const notes = (...highlights: JsonObject[]) => ({
  release_notes: { schema_version: 1, locale: 'fa-IR', highlights },
});

test('a manifest is taken whole or not at all', () => {
  expect(read({ sha256: 'A'.repeat(64), bytes: 268_435_456 })).toMatchObject({
    sha256: digest,
    versionName: '5',
  });
  expect(read({ min_sdk: 99 }, 5)).toBeUndefined();
  const refused: [JsonObject, string][] = [
    [{ bytes: 268_435_457 }, 'Invalid release manifest'],
    [{ sha256: 'a'.repeat(63) }, 'Invalid release manifest'],
    [{ package: 'other' }, 'Invalid release manifest'],
    [{ apk_url: `${shop}/a.APK` }, 'Invalid release manifest'],
    [{ apk_url: 'https://elsewhere.example/a.apk', bytes: 0 }, 'Untrusted update host'],
    [{ apk_url: `${shop}:8443/a.apk` }, 'Untrusted update host'],
    [{ min_sdk: 31 }, 'This update needs a newer Android version'],
    [{ release_notes: null }, 'Invalid release notes schema'],
    [notes(), 'Invalid release notes highlights'],
    [notes(...Array.from({ length: 13 }, () => note('الف'))), 'Invalid release notes highlights'],
    [notes({ ...note('الف'), more: 1 }), 'Invalid release note'],
    [notes(note('الف', 'news')), 'Invalid release note kind'],
    [notes(...Array.from({ length: 10 }, () => note('ب'.repeat(240)))), 'Release notes exceeded byte bounds'],
  ];
  for (const [change, message] of refused)
    expect(() => read(change), JSON.stringify(change)).toThrow(message);
});

test('an installed application that does not say its version counts as the first one', () => {
  const offer = (version_code: number, phone: JsonObject) =>
    readReleaseManifest({ ...manifest, version_code }, undefined, {
      packageName: 'ir.zelvora.app',
      ...phone,
    });
  expect(offer(1, { sdkInt: 'new' })).toBeUndefined();
  expect(offer(2, { sdkInt: 26 })?.versionCode).toBe(2);
  expect(() => offer(2, {})).toThrow('This update needs a newer Android version');
  expect(() => offer(2, { sdkInt: 'new' })).toThrow(TypeError);
});

test('a note is a short plain sentence that leads nowhere', () => {
  for (const text of ['😀'.repeat(240), 'نسخهٔ 2.10 می\u200cآید', 'a. b'])
    expect(read(notes(note(text)))?.releaseNotes?.highlights[0]?.text).toBe(text);
  const bad = [
    'ب'.repeat(241),
    '',
    ' \u200c ',
    'a\u200fb',
    'a\nb',
    '<b>',
    'see shop.example',
    'tel:1',
    '\ud800',
  ];
  for (const text of bad)
    expect(() => read(notes(note(text))), JSON.stringify(text)).toThrow('Invalid release note text');
});

test('patches that can not fit are left out', () => {
  const count = (...deltas: JsonObject[]) => read({ deltas })?.deltas.length;
  expect(
    count(delta, { ...delta, bytes: 1000 }, { ...delta, from_version_code: 5 }, { ...delta, url: '/p' }),
  ).toBe(1);
  expect(count(...Array.from({ length: 16 }, () => delta))).toBe(16);
  expect(count(...Array.from({ length: 17 }, () => delta))).toBe(0);
});

test('a release is announced only where the shop keeps its announcements', () => {
  const resolve = (endpoint: string | undefined, change = {}) =>
    DirectUpdateConfiguration.resolve({
      directUpdates: true,
      bootstrapKnown: true,
      selfUpdate: true,
      endpoint,
      ...change,
    }).manifest;
  const good = `${shop}/apps/zelvora/stable.json`;
  expect(resolve(good)).toBe(good);
  expect(resolve(undefined, { bootstrapKnown: false, selfUpdate: false })).toBe(
    `${shop}/app-api/release/manifest`,
  );
  expect([resolve(good, { selfUpdate: false }), resolve(good, { directUpdates: false })]).toEqual([
    undefined,
    undefined,
  ]);
  const bad = [
    undefined,
    `${good}?a`,
    `${good}#`,
    `${shop}:8443/apps/zelvora/stable.json`,
    `${shop}/apps/zelvora/stable.JSON`,
    `${shop}/apps/zelvora/../a.json`,
    `${shop}/apps/zelvora/a%2e.json`,
    `${shop}/other.json`,
    `http://zelvora.example/apps/zelvora/stable.json`,
  ];
  for (const endpoint of bad) expect(resolve(endpoint), endpoint).toBeUndefined();
});

test("the service's word is taken only when it does not contradict itself", () => {
  const candidate = { ...manifest, bytes: 5_000_000 };
  const status = BackgroundUpdateStatus.fromMap({
    phase: 'downloading',
    candidate,
    downloaded_bytes: 1_250_000,
    bytes_per_second: 1234.5,
    eta_seconds: 0.2,
  });
  expect(status).toMatchObject({
    totalBytes: 5_000_000,
    progress: 0.25,
    bytesPerSecond: 1235,
    etaSeconds: 1,
  });
  expect(
    BackgroundUpdateStatus.fromMap({ phase: 'idle', candidate, total_bytes: -1 }).progress,
  ).toBeUndefined();
  const ready = { phase: 'ready', candidate, verified_ready: true, ready_at: 5, installed_version_code: 4 };
  expect(BackgroundUpdateStatus.fromMap(ready).verifiedReady).toBe(true);
  for (const change of [
    { phase: 'downloading' },
    { ready_at: 0 },
    { installed_version_code: 5 },
    { candidate: null },
  ])
    expect(() => BackgroundUpdateStatus.fromMap({ ...ready, ...change })).toThrow(
      'Invalid verified update status',
    );
  const broken = { ...candidate, sha256: 'A'.repeat(64) };
  expect(() => BackgroundUpdateStatus.fromMap({ phase: 'idle', candidate: broken })).toThrow(
    'Invalid native update candidate',
  );
  expect(() => BackgroundUpdateStatus.fromMap({ phase: 'unsupported' })).toThrow(
    'Invalid native update phase',
  );
  const read = BackgroundUpdateStatus.candidateFromMap({
    ...candidate,
    deltas: [delta],
    ...notes(note('الف')),
  });
  expect(BackgroundUpdateStatus.candidateFromMap(BackgroundUpdateStatus.candidateMap(read))).toEqual(read);
});
