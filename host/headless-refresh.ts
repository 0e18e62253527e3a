import { runHeadlessCatalogRefresh } from '../app/features/push/run-headless-catalog-refresh.ts';
import type { HostValue } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { localWires } from '../app/platform/wire.ts';
import type { Host } from './host.ts';

/** Renews the offline catalog as a phone does at night: without a page, on a port and a database connection of its own. */
export async function refreshWithoutPage(host: Host, day: string): Promise<HostValue> {
  const [pageEnd, hostEnd] = localWires();
  const page = host.connect(hostEnd);
  try {
    const { platform } = createPortPlatform(pageEnd, host.pageStart());
    await runHeadlessCatalogRefresh(platform);
    const call = { channel: 'zelvora/catalog_refresh', method: 'refresh', argument: day };
    return await page.remote.channels.invoke(call);
  } finally {
    page.close();
  }
}
