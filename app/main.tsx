import './design/theme/theme.css';
import './toolkit/base.css';
import './toolkit/effects.ts';
import { createRoot } from 'react-dom/client';
import { startApplication } from './application.tsx';
import { logFailures } from './base/failure-log.ts';
import { reportError } from './base/report-error.ts';
import { storedProxy } from './data/stored-proxy.ts';
import { ZvAppearance } from './design/theme/appearance.ts';
import { showTheme } from './design/theme/show-theme.ts';
import { ZelvoraTheme } from './design/theme/theme.ts';
import { DistributionDenied, verifyDistributionStartup } from './features/updates/distribution-policy.ts';
import { createPagePlatform } from './platform/page-platform.ts';
import type { Platform } from './platform/platform.ts';
import { StartFailure } from './screens/root/start-failure.tsx';

/** Starts the application in `page`. */
export async function main(page: HTMLElement, openPlatform = createPagePlatform): Promise<void> {
  let platform: Platform | undefined;
  try {
    platform = openPlatform();
    const { channels, device, http, preferences } = platform;
    const policy = await verifyDistributionStartup(true, () =>
      channels.invoke('zelvora/platform', 'getDistributionContext'),
    );
    // Before anything is asked of the shop, the first photos included.
    void http.setProxy(storedProxy(preferences));
    const appearance = new ZvAppearance(preferences);
    showTheme(document.documentElement, appearance.themeOn(device.settings), device.settings);
    startApplication(page, { platform, appearance, policy });
  } catch (error) {
    reportError(error);
    if (platform) {
      // In the shop's own colours: what was stored may be the very thing that fails.
      const { settings } = platform.device;
      const theme = ZelvoraTheme.forPalette(settings.dark ? 'dark' : 'light', 'zelvora');
      showTheme(document.documentElement, theme, settings);
      platform.settle?.();
    }
    createRoot(page).render(<StartFailure isDenied={error instanceof DistributionDenied} />);
  }
}

const page = document.getElementById('root');
if (page) {
  logFailures(window, console.error);
  // Not from here: a browser notes the lines a request comes from, and for those of a module it reads all of it again.
  queueMicrotask(() => {
    // Otherwise the fonts are only unpacked once the first text is laid out, which then happens twice.
    void document.fonts.load('14px YekanBakh', 'آA');
    void main(page);
  });
}
