/*
 * Draws `TilePhoto` alone, with scripted photos in place of a network, to check what it says about
 * a product's photo. Each test hands `show` its own hub: a bare `AppState`, or a small notifier
 * with just the two methods about photos.
 */
import { expect, onTestFinished, test } from 'vitest';
import { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { systemClock } from '../../../base/clock.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import {
  ScriptedPhotoServer,
  TextPictureDecoder,
} from '../../../design/photos/scripted-photo-server.testing.ts';
import { Product } from '../../../domain/product.ts';
import { ProductPhotoStage } from '../../../domain/product-photo-stage.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TilePhoto } from './tile-photo.tsx';
import '../../../design/theme/theme.css';

/**
 * The hub may be partial, so a test supplies no more than the tile is to rely on. The channels
 * answer every call with `null`.
 */
async function show(product: Product, hub: Partial<AppState>) {
  const images = new PublicImages(new ScriptedPhotoServer(systemClock).platform, new TextPictureDecoder());
  const { screen } = await renderPage(
    <TilePhoto product={product} selecting={false} />,
    undefined,
    (pages) => (
      <ZvPhotoScope images={images} channels={{ invoke: async () => null }}>
        <TestHub hub={hub}>{pages}</TestHub>
      </ZvPhotoScope>
    ),
  );
  return screen;
}

test('a product without a photo can stand on the first screen, before the rest of the hub is there', async () => {
  const { platform, dispose } = await createBrowserTestPlatform();
  onTestFinished(dispose);
  const product = new Product({ id: 5, name: 'رله', photo_status: 'none' });
  // A plain `AppState` has to be enough for the button that asks for a photo to be enabled.
  const screen = await show(product, new AppState({ platform }));
  await expect.element(screen.getByRole('button', { name: /درخواست تصویر/ })).toBeEnabled();
});

test('a tile tells how far the shop is with its photo, while the product stays the same', async () => {
  let stage: ProductPhotoStage | undefined;
  // Both methods read `stage` when they are called, so the hub's answer changes with the variable.
  const hub = Object.assign(new ChangeNotifier(), { photoStage: () => stage, photoNews: () => stage });
  const product = new Product({ id: 5, images: [{ src: 'https://media.zelvora.example/a.webp' }] });
  const screen = await show(product, hub as Partial<AppState>);
  // The loop assigns to the outer `stage`, not to a variable of its own. Notifying must come after
  // that, as the tile is not rendered again from outside and its `product` never changes.
  for (stage of [ProductPhotoStage.processing, ProductPhotoStage.publishing]) {
    hub.notifyListeners();
    await expect.element(screen.getByText(stage.label)).toBeVisible();
  }
});
