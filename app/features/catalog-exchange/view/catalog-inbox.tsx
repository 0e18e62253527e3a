import { useEffect, useLayoutEffect, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { readCatalog } from '../catalog-files.ts';
import { CatalogInboxState } from './catalog-inbox-state.ts';

const ZvCatalogPreview = lazyScreen(async () => (await import('./catalog-preview.tsx')).ZvCatalogPreview);

/** Shows a catalog that another device has handed over; it changes nothing of the shop's own. */
export function ZvCatalogInbox({
  navigator,
  enabled,
}: {
  navigator: PageStackController;
  /** The shopper is in the store and nothing lies over it. */
  enabled: boolean;
}) {
  const hub = useAppState();
  const [inbox] = useState(
    () =>
      new CatalogInboxState({
        hub,
        navigator,
        read: readCatalog,
        ask: async (catalog) =>
          (await import('./ask-about-catalog.tsx')).askAboutCatalog(navigator, catalog?.rows.length),
        show: (catalog) => navigator.push({ view: () => <ZvCatalogPreview catalog={catalog} /> }),
      }),
  );
  // Only who has been welcomed is asked: a file that waits is looked at again then.
  useHub(({ settings }) => settings.welcomed);
  useLayoutEffect(() => {
    inbox.enabled = enabled;
  });
  useEffect(() => inbox.attach(), [inbox]);
  return null;
}
