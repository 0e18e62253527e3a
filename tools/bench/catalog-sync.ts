/*
 * Times a repository that renews its offline catalog from a sample shop, with the shop and the
 * host each on a worker thread and the repository on this one. A wrapped HTTP client records the
 * requests of each renewal, and a bare download then repeats them and drops the answers. The
 * figure is the shortest renewal divided by the shortest download.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { StoreRepository } from '../../app/data/store-repository.ts';
import type { PageStart } from '../../app/platform/contract.ts';
import type { HttpClient, HttpRequest } from '../../app/platform/platform.ts';
import { createPortPlatform } from '../../app/platform/port-platform.ts';
import { shopNames } from '../../host/shop-names.ts';
import { threadWire } from './_host-thread.ts';
import type { Benchmark } from './benchmark.ts';

const rounds = 5;

/** A full renewal of the offline catalog against fetching the same answers and throwing them away. */
const benchmark: Benchmark = {
  name: 'catalog-sync',
  async run() {
    // The first message of a thread is taken as its greeting, unchecked. An error event before it
    // rejects the wait, so a thread that fails to start ends the benchmark.
    const start = async <T>(file: string, workerData: unknown) => {
      const thread = new Worker(new URL(file, import.meta.url), { workerData });
      const [greeting] = (await once(thread, 'message')) as [T];
      return { thread, greeting };
    };
    const folder = mkdtempSync(join(tmpdir(), 'zelvora-bench-'));
    const shop = await start<number>('./_shop-thread.ts', { products: 20_000 });
    const names = shopNames(shop.greeting);
    const host = await start<PageStart>('./_host-thread.ts', { folder, names, outside: false });
    const { platform } = createPortPlatform(threadWire(host.thread), host.greeting);

    const requests: HttpRequest[] = [];
    // Other members of the client stay reachable through the prototype; sending is the one thing
    // replaced.
    const http: HttpClient = Object.assign(Object.create(platform.http), {
      send(request: HttpRequest) {
        // Without its signal, a request can be repeated even if the renewal has aborted it since.
        requests.push({ ...request, signal: undefined });
        return platform.http.send(request);
      },
    });
    const synchronize = async () => {
      // Empties the very array the client writes to; otherwise the download would repeat earlier
      // rounds as well.
      requests.length = 0;
      // A new start each time: nothing is remembered that could be asked for with an entity tag.
      const repository = new StoreRepository({ ...platform, http });
      repository.invalidateCatalog();
      if (!(await repository.syncCatalogReplica())) throw new Error(repository.catalogReplicaOutcome);
      repository.dispose();
    };
    const download = async () => {
      for (const request of requests) {
        const { body } = await platform.http.send(request);
        for await (const _ of body);
      }
    };
    const measure = async (work: () => Promise<void>) => {
      const began = performance.now();
      await work();
      return performance.now() - began;
    };

    const times: [number[], number[]] = [[], []];
    for (let round = 0; round <= rounds; round++) {
      // The order matters: the download repeats what the renewal just before it has recorded.
      const [own, plain] = [await measure(synchronize), await measure(download)];
      if (round === 0) continue; // warms up the shop and this code
      times[0].push(own);
      times[1].push(plain);
    }
    // The host works in the folder, so its thread ends before the folder is removed.
    await Promise.all([shop.thread.terminate(), host.thread.terminate()]);
    rmSync(folder, { recursive: true, force: true });
    // The shortest times are those that nothing else on the machine disturbed.
    return [
      { name: 'catalog-sync-of-download', value: Math.min(...times[0]) / Math.min(...times[1]), goal: 1.5 },
    ];
  },
};
export default benchmark;
