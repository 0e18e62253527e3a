import { createRoot } from 'react-dom/client';
import { AppState } from './app-state/app-state.ts';
import { HubScope } from './app-state/hub-scope.tsx';
import { delay, systemClock } from './base/clock.ts';
import { reportError } from './base/report-error.ts';
import { BootstrapPrefetch } from './data/bootstrap-prefetch.ts';
import { WorkerPictureDecoder } from './data/images/picture-decoder.ts';
import { PublicImages } from './data/images/public-images.ts';
import { bootstrapKey } from './data/stored-bootstrap.ts';
import type { ZvAppearance } from './design/theme/appearance.ts';
import type { DistributionPolicy } from './features/updates/distribution-policy.ts';
import { DistributionScope } from './features/updates/view/distribution-scope.tsx';
import type { Platform } from './platform/platform.ts';
import { routeOfPage } from './screens/late-pages.ts';
import { firstSight } from './screens/root/first-sight.ts';
import { HomeScreen } from './screens/root/home-screen.tsx';
import { StartFailure } from './screens/root/start-failure.tsx';
import { ZelvoraApp } from './screens/root/zelvora-app.tsx';
import { ZelvoraAppState } from './screens/root/zelvora-app-state.ts';
import { showsRows } from './screens/store/product-list/product-list-layout.ts';
import { ProductRow } from './screens/store/tiles/product-tile.tsx';
import { afterFrame } from './toolkit/frames.ts';
import { FailureBoundary } from './toolkit/pages/failure-boundary.tsx';
import { HeldTaps } from './toolkit/taps/held-taps.ts';

/** Too short for an eye to notice. */
const blinkMs = 150;

/** A phone that needs longer to find out who is signed in shows the store meanwhile. */
const patienceMs = 1500;

interface Start {
  readonly platform: Platform;
  readonly appearance: ZvAppearance;
  readonly policy: DistributionPolicy;
}

/**
 * Draws the first screen from what the phone has stored, and loads everything else behind it (lazy loading): this file
 * imports only what that screen needs.
 */
export function startApplication(
  page: HTMLElement,
  { platform, appearance, policy }: Start,
): ZelvoraAppState {
  const ahead = platform.preferences.has(bootstrapKey) ? undefined : new BootstrapPrefetch(platform.http);
  const root = createRootState(ahead ? { ...platform, http: ahead } : platform, appearance);
  const taps = new HeldTaps(page);
  const view = createRoot(page);
  const draw = () =>
    view.render(
      <FailureBoundary fallback={() => <StartFailure />}>
        <DistributionScope policy={policy}>
          <HubScope hub={root.hub} routeOf={routeOfPage}>
            <ZelvoraApp root={root} />
          </HubScope>
        </DistributionScope>
      </FailureBoundary>,
    );
  const { hub, gates } = root;
  const told = ahead?.document.then((document) => document && hub.takePrefetched(document));
  const waits = [
    showsRows(hub.grid, platform.device.settings.scaleText) && ProductRow.fetch(),
    // An answer that is there in a blink spares the shopper a page of grey boxes.
    gates.showsStore && told && Promise.race([told, delay(systemClock, blinkMs)]),
  ].filter((wait) => typeof wait === 'object');
  const { awaitedNotice } = platform;
  const start = async () => {
    // What asks for all else is needed at once when there is nothing to show.
    if (!hub.bootstrapKnown) void fetchCompletion().catch(() => undefined);
    if (awaitedNotice) {
      // Only the whole hub can open its page, and nothing else is to be seen before that.
      await complete(root);
      const opened = root.services.value?.notices.openFirst(awaitedNotice);
      await Promise.race([opened, delay(systemClock, patienceMs)]);
    }
    draw();
    await firstSight(root);
    if (!awaitedNotice) await complete(root);
  };
  (waits.length > 0 ? Promise.allSettled(waits).then(start) : start())
    .then(() => releaseTaps(root, taps))
    .catch((error: unknown) => {
      reportError(error);
      // What is in sight would never do anything.
      view.render(<StartFailure />);
      afterFrame(() => taps.release());
    });
  return root;
}

function createRootState(platform: Platform, appearance: ZvAppearance): ZelvoraAppState {
  const hub = new AppState({ platform, photoExploration: true });
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  return new ZelvoraAppState(
    { hub, platform, images, appearance },
    { home: (root) => <HomeScreen root={root} />, routeOf: routeOfPage },
  );
}

const fetchCompletion = () => import('./screens/root/completion.tsx');

async function complete(root: ZelvoraAppState): Promise<void> {
  const { completeApplication } = await fetchCompletion();
  completeApplication(root);
}

function releaseTaps({ gates }: ZelvoraAppState, taps: HeldTaps): void {
  const release = () => {
    if (gates.isChecking) return;
    gates.removeListener(release);
    // Only then is the page drawn as it stands now.
    afterFrame(() => taps.release());
  };
  gates.addListener(release);
  release();
}
