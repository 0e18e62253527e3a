import { createRoot } from 'react-dom/client';
import { AppState } from './app-state/app-state.ts';
import { reportError } from './base/report-error.ts';
import { WorkerPictureDecoder } from './data/images/picture-decoder.ts';
import { PublicImages } from './data/images/public-images.ts';
import { StoreRepository } from './data/store-repository.ts';
import type { ZvAppearance } from './design/theme/appearance.ts';
import type { Platform } from './platform/platform.ts';
import {
  AccountNotificationsScreen,
  ProductScreen,
  StoreLinkScreen,
  StoreRatesScreen,
} from './screens/pages.tsx';
import { HomeScreen } from './screens/root/home-screen.tsx';
import { ZelvoraApp } from './screens/root/zelvora-app.tsx';
import { ZelvoraAppState } from './screens/root/zelvora-app-state.ts';
import { StartFailure } from './screens/start-failure.tsx';
import { ZvProductStories } from './stories/product-stories.tsx';
import { FailureBoundary } from './toolkit/failure-boundary.tsx';
import type { DistributionPolicy } from './updates/distribution-policy.ts';
import { DistributionScope } from './updates/distribution-scope.tsx';
import { UpdateScreen } from './updates/update-screen.tsx';

interface Start {
  readonly platform: Platform;
  readonly appearance: ZvAppearance;
  readonly policy: DistributionPolicy;
}

/** Puts the application together and shows it in the place of whatever `page` holds. */
export function startApplication(page: HTMLElement, { platform, appearance, policy }: Start): void {
  const root = createRootState(platform, appearance);
  createRoot(page, { onCaughtError: reportError, onUncaughtError: reportError }).render(
    <FailureBoundary fallback={() => <StartFailure />}>
      <DistributionScope policy={policy}>
        <ZelvoraApp root={root} />
      </DistributionScope>
    </FailureBoundary>,
  );
  void root.hub.initialize();
}

export function createRootState(platform: Platform, appearance: ZvAppearance): ZelvoraAppState {
  const repository = new StoreRepository(platform);
  const hub = new AppState(repository, { platform, photoExploration: true });
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  return new ZelvoraAppState({ hub, platform, images, appearance }, (root) => ({
    home: () => <HomeScreen root={root} />,
    storeLink: (link) => <StoreLinkScreen state={hub} link={link} />,
    rates: () => <StoreRatesScreen state={hub} />,
    product: (product) => <ProductScreen state={hub} products={[product]} initialIndex={0} />,
    notifications: (eventId) => <AccountNotificationsScreen state={hub} highlightEventId={eventId} />,
    update: (selectedSha) => (
      <UpdateScreen
        manifest={hub.directUpdateConfiguration.manifest}
        {...(root.updateService && { controller: root.updateService })}
        {...(selectedSha !== undefined && { selectedSha })}
      />
    ),
    story: (stories, storyId, openProduct) =>
      ZvProductStories.openPublished(root.navigator, stories, openProduct, storyId),
  }));
}
