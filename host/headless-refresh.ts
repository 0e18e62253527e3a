import { runHeadlessCatalogRefresh } from '../app/features/push/run-headless-catalog-refresh.ts';
import type { HostValue } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { localWires } from '../app/platform/wire.ts';
import type { Host } from './host.ts';
import { askPage } from './host-channels.ts';

/** Renews the offline catalog as a phone does at night: without a page, on a port and a database connection of its own. */
export async function refreshWithoutPage(host: Host, day: string): Promise<HostValue> {
  const [pageEnd, hostEnd] = localWires();
  const page = host.connect(hostEnd);
  try {
    const { platform } = createPortPlatform(pageEnd, host.pageStart());
    await runHeadlessCatalogRefresh(platform);
    return await askPage(page, 'zelvora/catalog_refresh', 'refresh', day);
  } finally {
    page.close();
  }
}
