import './design/theme/theme.css';
import './toolkit/base.css';
import { logFailures } from './base/failure-log.ts';
import { reportError } from './base/report-error.ts';
import { ZvAppearance } from './design/theme/appearance.ts';
import { showTheme } from './design/theme/show-theme.ts';
import { ZelvoraTheme } from './design/theme/theme.ts';
import { verifyDistributionStartup } from './features/updates/distribution-policy.ts';
import { createPagePlatform } from './platform/page-platform.ts';
import type { Platform } from './platform/platform.ts';
import { StartFailure } from './screens/root/start-failure.tsx';
import { FirstLook } from './screens/store/last-look/first-look.tsx';
import { readLastLook } from './screens/store/last-look/last-look.ts';
import { drawStatic } from './toolkit/draw-static.tsx';
import { afterFrame } from './toolkit/frames.ts';

/**
 * Starts the application in `page`. What this file imports is all that the first frame waits for; React and the
 * application itself are loaded behind that frame, and take its place.
 */
export async function main(page: HTMLElement, openPlatform = createPagePlatform): Promise<void> {
  let platform: Platform | undefined;
  try {
    platform = openPlatform();
    const { channels, device, preferences } = platform;
    const policy = await verifyDistributionStartup(true, () =>
      channels.invoke('zelvora/platform', 'getDistributionContext'),
    );
    const appearance = new ZvAppearance(preferences);
    showTheme(document.documentElement, appearance.themeOn(device.settings), device.settings);
    const parts = preferences.getBool('welcomed') ? readLastLook(preferences) : [];
    page.replaceChildren(drawStatic(<FirstLook parts={parts} />));
    await new Promise<void>(afterFrame);
    const { startApplication } = await import('./application.tsx');
    startApplication(page, { platform, appearance, policy });
  } catch (error) {
    reportError(error);
    if (platform) {
      // In the shop's own colours: what was stored may be the very thing that fails.
      const { settings } = platform.device;
      const theme = ZelvoraTheme.forPalette(settings.dark ? 'dark' : 'light', 'zelvora');
      showTheme(document.documentElement, theme, settings);
    }
    page.replaceChildren(drawStatic(<StartFailure />));
  }
}

const page = document.getElementById('root');
if (page) {
  logFailures(window, console.error);
  // Otherwise the fonts are only unpacked once the first text is laid out, which then happens twice.
  void document.fonts.load('14px YekanBakh', 'آA');
  void main(page);
}
