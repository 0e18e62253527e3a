import { expect } from 'vitest';
import { cdp } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { Pages } from '../../../app-state/pages.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { PublicImages } from '../../../data/images/public-images.ts';
import { ZvPhotoScope } from '../../../design/photos/photo-scope.tsx';
import {
  ScriptedPhotoServer,
  TextPictureDecoder,
} from '../../../design/photos/scripted-photo-server.testing.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import type { BoardPinout } from '../../../domain/board-pinout.ts';
import { Product } from '../../../domain/product.ts';
import type { HostValue } from '../../../platform/platform.ts';
import { routeOfPage } from '../../../screens/pages.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { sampleBoard } from '../../pinout/sample-board.testing.ts';
import type { ProductGalleryInputs } from '../product-gallery-inputs.ts';
import { showProductGallery } from './show-product-gallery.ts';

/** A photo as the shop describes it; `mark` names it. */
export function photo(mark: string, more: JsonObject = {}): JsonObject {
  // The address and the viewer key are built from the same path: mark a gives 2024/05/a.jpg in the
  // one and upload/2024/05/a.jpg in the other.
  const key = `2024/05/${mark}.jpg`;
  const src = `https://media.zelvora.example/${key}`;
  // What the test passes in comes last and so replaces a field of the same name.
  return { src, alt: `عکس ${mark}`, viewer_photo_key: `upload/${key}`, ...more };
}

export function productWith(marks: string, more: JsonObject = {}): Product {
  // Takes the marks apart letter by letter, so abc makes three photos. Images given in the second
  // argument replace them all.
  return new Product({ id: 7, name: 'رله', images: [...marks].map((mark) => photo(mark)), ...more });
}

/** As much of the hub as the galleries ask for. */
class GalleryHub extends ChangeNotifier {
  /**
   * Feedback cues in the order in which they were given, for a test to compare.
   */
  readonly cues: string[] = [];
  /**
   * Calls to the platform as channel, method and argument, also in order.
   */
  readonly hostCalls: HostValue[] = [];
  readonly reconnectRevision = new ValueNotifier(0);
  /**
   * Refuses native administration, so a test sees the gallery as a shopper does.
   */
  readonly auth = { allowsNativeAdmin: () => false };
  readonly privateContextAllowed = true;
  readonly favoriteIds = new Set();
  readonly favoriteSaveState = () => 'idle';
  readonly photoCaptureRequests = Object.assign(new ChangeNotifier(), { alreadyRequested: () => false });
  /**
   * Backs the string lists of the preferences, so what a test saves can be read back from the same
   * hub.
   */
  readonly stored = new Map<string, readonly string[]>();
  readonly repository = {
    preferences: {
      getStringList: (key: string) => this.stored.get(key),
      setStringList: async (key: string, value: readonly string[]) => {
        this.stored.set(key, value);
        // Saving succeeds at once. A test of a failed save has to replace this function.
        return true;
      },
      // Undefined stands for a setting that was never stored, so the code under test falls back on
      // its defaults.
      getBool: () => undefined,
      getInt: () => undefined,
    },
    galleryReport: async () => ({}),
  };
  readonly platform = {
    channels: {
      invoke: async (channel: string, method: string, argument: HostValue) => {
        // The call is written down before the answer, and the answer is null whatever was asked.
        this.hostCalls.push([channel, method, argument]);
        return null;
      },
    },
  };

  /**
   * An arrow property, so it keeps its hub when it is passed around as a bare function. A call
   * without a cue is recorded as select.
   */
  readonly feedback = (cue = 'select'): void => void this.cues.push(cue);

  /** Product 8 is a board. */
  async loadProductPinout(id: number): Promise<BoardPinout | undefined> {
    // The product that productWith makes has the id 7 and therefore no pinout; a test of pins has
    // to ask for 8.
    return id === 8 ? sampleBoard(id) : undefined;
  }
}

/** A page with a hub around it. No photo ever comes, unless a test says so, which changes nothing of what a hand can do. */
export async function openPage(view: React.ReactNode, device = new TestDevice()) {
  const hub = new GalleryHub();
  const clock = new FakeClock();
  // The server, the images and the photo scope share one clock, so moving it on moves all three
  // together.
  const server = new ScriptedPhotoServer(clock);
  const images = new PublicImages(server.platform, new TextPictureDecoder(), clock);
  // The cast silences the type check between the fake and the real hub. When the galleries begin
  // to use another member of it, that member must be added to GalleryHub by hand, or the test
  // fails while running.
  const page = await renderPage(view, device, (pages) => (
    <TestHub hub={hub as unknown as Partial<AppState>}>
      <ZvPhotoScope images={images} channels={{ invoke: async () => true }} clock={clock}>
        <ZvToastHost>{pages}</ZvToastHost>
      </ZvPhotoScope>
    </TestHub>
  ));
  return { ...page, hub, server, pages: new Pages(page.stack, routeOfPage) };
}

/** The large gallery over an empty page. */
export async function openGallery(
  inputs: Partial<ProductGalleryInputs> & { readonly product: Product },
  device?: TestDevice,
) {
  const page = await openPage('صفحهٔ محصول', device);
  // A box whose content renew can swap, while currentProduct keeps reading from it.
  const shown = { product: inputs.product };
  // The inputs of the test are spread last and win over these defaults. A test that passes its own
  // currentProduct also cuts the tie to renew.
  const closed = showProductGallery(page.pages, {
    initialIndex: 0,
    photoOwner: inputs.product.id,
    currentProduct: () => shown.product,
    productFor: () => undefined,
    photoStage: () => undefined,
    reloadPhotos: async () => undefined,
    openResource: async () => undefined,
    ...inputs,
  });
  // Until it has come in, nothing of it can be touched.
  await expect.poll(() => page.stack.top.phase).toBe('shown');
  // Searches the document anew on each call, so it finds elements that came after the gallery was
  // opened, and gives null for those that are gone.
  const part = (key: string) => document.querySelector<HTMLElement>(`[data-key="${key}"]`);
  return {
    ...page,
    closed,
    part,
    /** The shop has told something new of the product. */
    renew(product: Product) {
      // The product is swapped before the notice goes out, so that a listener which reads it at
      // once finds the new one.
      shown.product = product;
      page.hub.notifyListeners();
    },
    position: () => part('gallery-position')?.firstElementChild?.textContent,
    percentage: () => part('gallery-zoom-percentage')?.textContent,
  };
}

/** Two fingers, at this height in the middle of the phone, go to twice their distance. */
export async function spreadFingers(y: number): Promise<void> {
  // Goes through the browser's debugging protocol, because real touch input is wanted and not
  // events made by script. It needs a browser that speaks this protocol.
  const session = cdp() as unknown as { send(method: string, argument: object): Promise<void> };
  // The place in the list serves as the id of the finger, so the order of the two must stay the
  // same from start to end.
  const touch = (type: string, ...xs: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: xs.map((x, id) => ({ x, y, id })) });
  await touch('touchStart', 140, 220);
  // The fingers start at 140 and 220, 80 apart, and end at 100 and 260, 160 apart. Going there in
  // four steps gives the gesture code movement to follow instead of one leap.
  for (const way of [10, 20, 30, 40]) await touch('touchMove', 140 - way, 220 + way);
  // No points are left in the list, which means that both fingers have been lifted.
  await touch('touchEnd');
}
