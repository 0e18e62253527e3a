/*
 * Lets the application update itself: it announces where the manifest is, serves it, and serves
 * packages and patches by file name. The name alone says what is wanted, so it is parsed and
 * checked before the releases are asked for bytes.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { fileAnswer } from '../http/file-answer.ts';
import type { Shop } from '../shop.ts';

/** The newest version of the application: what it is, its package, and patches that make it out of older ones. */
export function releaseRoutes(shop: Shop): void {
  const { releases } = shop;
  shop.offer(() => ({
    capabilities: { self_update: true },
    endpoints: { update_manifest: `https://${buildSettings.storeHost}/app-api/release/manifest` },
  }));
  shop.router.add('GET', '/app-api/release/manifest', () => jsonAnswer(releases.manifest));
  shop.router.add('GET', '/apps/zelvora/:name', (request) => {
    // zelvora-2-3.zvl.gz gives from 2 and version 3; zelvora-3.apk gives 3 for both. A name that
    // does not match leaves kind undefined.
    const [, first, second, kind] =
      /^zelvora-([1-9][0-9]{0,5})(?:-([1-9][0-9]{0,5}))?\.(apk|zvl\.gz)$/.exec(request.params.name ?? '') ??
      [];
    const isPatch = kind === 'zvl.gz';
    const from = Number(first);
    const version = Number(second ?? first);
    // The comparison of versions binds first: zelvora-3.zvl.gz and zelvora-2-3.apk are both
    // refused.
    const isKnown = kind !== undefined && version <= releases.newest && isPatch === from < version;
    if (!isKnown) return refusal(404, 'release_not_found');
    const { bytes } = isPatch ? releases.patch(from, version) : releases.package(version);
    const type = isPatch ? 'application/octet-stream' : 'application/vnd.android.package-archive';
    return fileAnswer(request, bytes, type);
  });
}
