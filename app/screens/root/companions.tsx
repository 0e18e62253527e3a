/*
 * Mounts the helpers that live beside the pages and decides when each may act. The gates are what
 * it listens to: a notice from them works out a few flags anew, which enable the hosts or decide
 * whether the update offers are drawn. The cart prompt's navigation and the watch over visible
 * products are tied to effects, so they follow the life of this component.
 */
import { useEffect, useState } from 'react';
import { ZvCatalogInbox } from '../../features/catalog-exchange/view/catalog-inbox.tsx';
import { HomeWidgetHost } from '../../features/home-widgets/view/home-widget-host.tsx';
import { ZvInteractionHost } from '../../features/keyboard/view/interaction-host.tsx';
import { CartPromptNavigation } from '../../features/push/view/cart-prompt-navigation.ts';
import { FirstCartOrderPrompt } from '../../features/push/view/first-cart-order-prompt.tsx';
import { DirectUpdateOffer } from '../../features/updates/view/direct-update-offer.tsx';
import { useDistributionPolicy } from '../../features/updates/view/distribution-scope.tsx';
import { MarketUpdateLaunchGate } from '../../features/updates/view/market-update-launch-gate.tsx';
import { PageAids } from '../../toolkit/pages/page-aids.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { watchProductsOnScreen } from './products-on-screen.ts';
import type { RootServices } from './root-services.ts';
import { useKeptFocus } from './use-kept-focus.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Services of the pages that need a view without a place among them: shortcuts, other phones, offers to the shopper. */
export function Companions({ root, services }: { root: ZelvoraAppState; services: RootServices }) {
  const { hub, gates, navigator, platform } = root;
  // `updates` can be missing, in which case the direct offer isn't drawn. `automation` is there in
  // any case.
  const { updates, automation } = services;
  const { preferences } = platform;
  // Called even while the store is hidden, since React needs the same hooks in the same order at
  // each render.
  const policy = useDistributionPolicy();
  // The initializer runs once, so renders share one navigation and the prompt doesn't lose it.
  const [navigation] = useState(() => new CartPromptNavigation(navigator));
  useEffect(() => () => navigation.dispose(), [navigation]);
  // What the watch returns becomes the cleanup of the effect, run on unmount or before another hub
  // is watched.
  useEffect(() => watchProductsOnScreen(hub.inSight), [hub]);
  // The gates pass on every notice of what these hang on.
  const { isLocked, showsStore, isClear, isInStore, isAtRest } = useListenable(
    gates,
    ({ isLocked, showsStore, isClear }) => {
      // While a program drives the application, the catalog inbox and the cart prompt are off,
      // even in an unlocked store. A session notifies the gates when it starts and ends, and that
      // is what brings this value up to date.
      const isInStore = showsStore && !isLocked && !automation.active;
      // `isAtRest` comes from the root but is read here, so it is renewed with the notices of the
      // gates.
      return { isLocked, showsStore, isClear, isInStore, isAtRest: root.isAtRest };
    },
  );
  useKeptFocus(isLocked);
  return (
    <>
      <PageAids />
      <ZvInteractionHost onSearch={root.search} enabled={!isLocked} />
      <HomeWidgetHost />
      <ZvCatalogInbox navigator={navigator} enabled={isInStore} />
      <FirstCartOrderPrompt navigation={navigation} allowed={isInStore} />
      {showsStore && (
        <MarketUpdateLaunchGate
          navigator={navigator}
          policy={policy}
          preferences={preferences}
          enabled={isAtRest}
        />
      )}
      {showsStore && updates && (
        <DirectUpdateOffer
          navigator={navigator}
          enabled={isAtRest && isClear}
          preferences={preferences}
          controller={updates.service}
          onDownload={(requestDownloadSha) => updates.open({ requestDownloadSha })}
        />
      )}
    </>
  );
}
