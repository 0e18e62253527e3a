import { logFailures } from './base/failure-log.ts';
import { runHeadlessCatalogRefresh } from './features/push/run-headless-catalog-refresh.ts';
import { createPagePlatform } from './platform/page-platform.ts';

/** The second way into the application: the phone opens it in the background, without a screen. */
export async function catalogRefreshMain(): Promise<void> {
  logFailures(window, console.error);
  await runHeadlessCatalogRefresh(createPagePlatform({ background: true }));
}

void catalogRefreshMain();
