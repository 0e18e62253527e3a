import { createRoot } from 'react-dom/client';
import { AppState } from './app-state/app-state.ts';
import { HubScope } from './app-state/hub-scope.tsx';
import { reportError } from './base/report-error.ts';
import { WorkerPictureDecoder } from './data/images/picture-decoder.ts';
import { PublicImages } from './data/images/public-images.ts';
import { StoreRepository } from './data/store-repository.ts';
import type { ZvAppearance } from './design/theme/appearance.ts';
import type { DistributionPolicy } from './features/updates/distribution-policy.ts';
import { DistributionScope } from './features/updates/view/distribution-scope.tsx';
import type { Platform } from './platform/platform.ts';
import { routeOfPage } from './screens/pages.tsx';
import { HomeScreen } from './screens/root/home-screen.tsx';
import { RootServices } from './screens/root/root-services.ts';
import { StartFailure } from './screens/root/start-failure.tsx';
import { ZelvoraApp } from './screens/root/zelvora-app.tsx';
import { ZelvoraAppState } from './screens/root/zelvora-app-state.ts';
import { FailureBoundary } from './toolkit/pages/failure-boundary.tsx';

interface Start {
  readonly platform: Platform;
  readonly appearance: ZvAppearance;
  readonly policy: DistributionPolicy;
}

/** Puts the application together and shows it in the place of whatever `page` holds. */
export function startApplication(page: HTMLElement, { platform, appearance, policy }: Start): void {
  const root = createRootState(platform, appearance);
  root.serve(new RootServices(root));
  createRoot(page, { onCaughtError: reportError, onUncaughtError: reportError }).render(
    <FailureBoundary fallback={() => <StartFailure />}>
      <DistributionScope policy={policy}>
        <HubScope hub={root.hub} routeOf={routeOfPage}>
          <ZelvoraApp root={root} />
        </HubScope>
      </DistributionScope>
    </FailureBoundary>,
  );
  void root.hub.initialize();
}

export function createRootState(platform: Platform, appearance: ZvAppearance): ZelvoraAppState {
  const repository = new StoreRepository(platform);
  const hub = new AppState(repository, { platform, photoExploration: true });
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  return new ZelvoraAppState(
    { hub, platform, images, appearance },
    { home: (root) => <HomeScreen root={root} />, routeOf: routeOfPage },
  );
}
