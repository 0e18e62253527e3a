import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type CatalogStorage, createCatalogStorage } from '../catalog-storage.ts';
import { CatalogReplica } from './catalog-replica.ts';
import type { SampleCatalog } from './sample-catalog.testing.ts';

/** For tests: a replica of a sample catalog on a real database. */
export function createReplicaScene(shop: SampleCatalog) {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-replica-'));
  const { platform, dispose } = createTestPlatform({ folder });
  const clock = new FakeClock();
  const storage = createCatalogStorage(platform.preferences, platform.databases, clock);
  const start = (on: CatalogStorage = storage) => new CatalogReplica(on, shop, true, clock);
  return {
    clock,
    storage,
    /** Another replica on the same storage, as after a new start. */
    start,
    replica: start(),
    async end() {
      await dispose();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
