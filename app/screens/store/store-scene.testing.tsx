/*
 * Sets up the store screen for browser tests, over a test platform with the sample shop. It builds
 * platform, images and hub first, renders the screen inside the scopes it needs, and only then
 * starts the hub. The caller gets the page together with the hub, the platform, its host and a way
 * to press navigation buttons.
 */
import { onTestFinished } from 'vitest';
import { TestHub } from '../../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../../app-state/whole-app-state.testing.ts';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { WorkerPictureDecoder } from '../../data/images/picture-decoder.ts';
import { PublicImages } from '../../data/images/public-images.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import { ZvPhotoScope } from '../../design/photos/photo-scope.tsx';
import { ZvToastHost } from '../../design/toasts/ready-toast-host.testing.ts';
import {
  type BrowserTestPlatformOptions,
  createBrowserTestPlatform,
} from '../../platform/browser-test-platform.testing.ts';
import { scrollMemory } from '../../toolkit/lists/list-position.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { StoreScreen } from './store-screen.tsx';
import '../../design/theme/theme.css';

interface StoreOptions extends BrowserTestPlatformOptions {
  /** Until then the phone does not give out what it keeps safe, such as who is signed in. */
  readonly unlocked?: Promise<void>;
}

/** The whole store with the sample shop behind it, as a shopper finds it at the start. */
export async function openStore({ unlocked, ...options }: StoreOptions = {}) {
  const { platform, host, dispose } = await createBrowserTestPlatform({ shop: true, ...options });
  const { secureStore } = platform;
  // Bound before the method is replaced, so that the wrapper below reaches the real read and not
  // itself.
  const read = secureStore.read.bind(secureStore);
  secureStore.read = async (key) => {
    // Awaiting undefined goes on almost at once, so reads are held back only when a test passes a
    // promise.
    await unlocked;
    return read(key);
  };
  // This memory is shared by the module, so positions from an earlier test would otherwise carry
  // over.
  scrollMemory.clear();
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  const hub = new WholeAppState(new StoreRepository(platform), { platform });
  // Registered before rendering, so the repository and platform are released even if rendering
  // fails.
  onTestFinished(() => {
    hub.repository.dispose();
    dispose();
  });
  const page = await renderPage(
    <StoreScreen catalogDialog={new ValueNotifier<string | undefined>(undefined)} />,
    new TestDevice(),
    (pages) => (
      <TestHub hub={hub}>
        <ZvPhotoScope images={images} channels={platform.channels}>
          <ZvToastHost>{pages}</ZvToastHost>
        </ZvPhotoScope>
      </TestHub>
    ),
  );
  const started = hub.initialize();
  // With a promise given, the start is not awaited: the test can look at the locked store first
  // and resolve the promise later.
  if (!unlocked) await started;
  const { screen } = page;
  const goTo = (name: string) =>
    screen.getByRole('navigation').getByRole('button', { name, exact: true }).click();
  return { ...page, hub, platform, host, goTo };
}
