import { createContext, type ReactNode, use, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { silence } from '../../base/change-notifier.ts';
import { useDeviceSettings } from '../../toolkit/device.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { ZvAppearance } from './appearance.ts';
import { showTheme } from './show-theme.ts';
import type { ZelvoraTheme } from './theme.ts';

const AppearanceContext = createContext<ZvAppearance | undefined>(undefined);

/** Provider of the theme: shows the page in the look that the shopper chose, and lets the views inside ask for it. */
export function ZvAppearanceScope({ notifier, children }: { notifier: ZvAppearance; children: ReactNode }) {
  const settings = useDeviceSettings();
  const theme = useListenable(notifier, () => notifier.themeOn(settings));
  const shown = useRef<ZelvoraTheme>(undefined);
  // When the page fades, the look is asked for a moment later.
  const show = useEffectEvent(() => showTheme(document.documentElement, theme, settings));
  useLayoutEffect(() => {
    const isChange = shown.current !== undefined && shown.current !== theme;
    shown.current = theme;
    if (isChange && !settings.reducedMotion) fade(() => show());
    else show();
  }, [theme, settings]);
  return <AppearanceContext value={notifier}>{children}</AppearanceContext>;
}

/** Lets the page as it was give way to what `change` makes of it. */
function fade(change: () => void): void {
  // A page that is hidden, or fades already, just changes.
  document.startViewTransition(change).ready.catch(() => undefined);
}

/** The appearance of the application, or none in views that stand alone. Redraws the view when it changes. */
export function useAppearance(): ZvAppearance | undefined {
  const appearance = use(AppearanceContext);
  useListenable(appearance ?? silence);
  return appearance;
}
