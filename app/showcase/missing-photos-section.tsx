/*
 * Shows what stands in for a product photo that is absent, in two families. The first gives each
 * availability view its own fake clock and a scripted `reload` that waits, is refused or fails.
 * The second lets the visitor request a photo, and its pieces share one `requests` object, so a
 * request made in one of them counts for the others with the same product.
 */
import type { ReactNode } from 'react';
import { ChangeNotifier, silence } from '../base/change-notifier.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { PhotoCaptureException } from '../data/photo-capture-request.ts';
import { StoreException } from '../data/store-exception.ts';
import {
  MissingProductPhoto,
  type MissingProductPhotoProps,
} from '../design/photos/missing/missing-product-photo.tsx';
import { ZvPhotoAvailability } from '../design/photos/missing/photo-availability.tsx';
import { Product } from '../domain/product.ts';
import { Specimen } from './section.tsx';

/** Takes a request for every product but 3, and has one for 2 from the start. */
class Requests extends ChangeNotifier {
  /**
   * Grows only after a successful request, and lives as long as the page, since `requests` is made
   * once per load.
   */
  private readonly _taken = new Set([2]);

  alreadyRequested(id: number): boolean {
    return this._taken.has(id);
  }

  /**
   * The wait uses real time, so the sending state can be seen for 700 ms. Product 3 throws before
   * the id is added, so `alreadyRequested(3)` stays false and no listener is called.
   */
  async request(id: number): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, 700));
    if (id === 3) throw new PhotoCaptureException('photo_request_limit');
    // Added before listeners are told, so that one asking `alreadyRequested` in its callback
    // already gets true.
    this._taken.add(id);
    this.notifyListeners();
  }
}

const requests = new Requests();
/**
 * Template for the availability views, which copy its JSON and replace the id.
 */
const waiting = new Product({ id: 1, photo_status: 'temporarily_unavailable' });

/**
 * Each entry pairs a name for the React key with a `reload`. The first promise never settles,
 * which holds that view in its waiting state.
 */
const answers: readonly [string, () => Promise<Product>][] = [
  ['waits', () => new Promise(() => undefined)],
  ['refused', () => Promise.reject(new StoreException(404))],
  ['failed', () => Promise.reject(new StoreException(503))],
];

export function MissingPhotosSection() {
  // The leading `undefined` adds a view without a scripted answer. Ids come from the position: 1
  // to 4 for the compact views, 9 to 12 for the wide ones, and 20 for the smallest box.
  return (
    <>
      <Specimen title="عکسی که فعلاً در دسترس نیست" row>
        {[true, false].map((compact) =>
          [undefined, ...answers].map((answer, state) => (
            <Box
              key={`${compact} ${answer?.[0]}`}
              width={compact ? 150 : 320}
              height={compact ? 130 : undefined}
            >
              <Availability id={state + (compact ? 1 : 9)} reload={answer?.[1]} compact={compact} />
            </Box>
          )),
        )}
        <Box width={76} height={76}>
          <Availability id={20} compact />
        </Box>
      </Specimen>
      <Specimen title="درخواست عکس: صفحهٔ کالا">
        <MissingProductPhoto productId={1} requests={requests} />
        <MissingProductPhoto productId={2} requests={requests} />
      </Specimen>
      <Specimen title="درخواست عکس: کاشی" row>
        <Tile productId={1} />
        <Tile productId={2} />
        <Tile productId={3} />
        <Tile productId={4} allowed={false} />
        <Tile productId={1} width={96} />
        <Tile productId={1} width={96} height={70} />
      </Specimen>
      <Specimen title="درخواست عکس: دکمه" row>
        <Tile productId={1} compact height={48} />
        <Tile productId={2} compact height={48} />
        <Tile productId={1} compact height={48} width={90} />
      </Specimen>
    </>
  );
}

/** Time passes for it only until its first answer. */
function Availability({
  id,
  reload,
  compact,
}: {
  id: number;
  reload?: (() => Promise<Product>) | undefined;
  compact: boolean;
}) {
  const clock = new FakeClock();
  // Runs in real time after the render has returned, and moves the fake clock on by 5000 just
  // once. Without a `reload` the clock is not moved.
  if (reload) setTimeout(() => void clock.advance(5000), 100);
  return (
    <ZvPhotoAvailability
      product={new Product({ ...waiting.json, id })}
      reload={reload ?? (async () => waiting)}
      reconnect={silence}
      compact={compact}
      enabled
      clock={clock}
    />
  );
}

function Tile({
  width = 150,
  height = 150,
  ...rest
}: Omit<MissingProductPhotoProps, 'requests'> & { width?: number; height?: number }) {
  // `rest` comes last, so a tile may replace the product name given here.
  return (
    <Box width={width} height={height}>
      <MissingProductPhoto productName="ماژول ESP32-CAM" requests={requests} {...rest} />
    </Box>
  );
}

/** Without a height, as high as its content. */
function Box({
  width,
  height,
  children,
}: {
  width: number;
  height?: number | undefined;
  children: ReactNode;
}) {
  return <div style={{ inlineSize: width, blockSize: height }}>{children}</div>;
}
