import { expect, test, vi } from 'vitest';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { PhotoCaptureException } from '../../../data/photo-capture-request.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { ZvToastHost } from '../../toasts/ready-toast-host.testing.ts';
import { MissingProductPhoto } from './missing-product-photo.tsx';
import '../../theme/theme.css';

/** The shop takes every request, unless it is told to refuse. */
class Requests extends ChangeNotifier {
  readonly taken = new Set<number>();
  refusal: Error | undefined;
  /**
   * A refusal throws before the id is noted, so `alreadyRequested` stays false and the wish can be
   * repeated.
   */
  readonly request = vi.fn(async (id: number) => {
    if (this.refusal) throw this.refusal;
    this.taken.add(id);
    this.notifyListeners();
  });

  alreadyRequested(id: number): boolean {
    return this.taken.has(id);
  }
}

test('a wish is confirmed, sent once, and known to every view of the product', async () => {
  const requests = new Requests();
  const { screen } = await renderPage(
    <>
      <MissingProductPhoto productId={5} requests={requests} />
      <MissingProductPhoto productId={5} requests={requests} productName="ESP32" />
      <MissingProductPhoto productId={5} requests={requests} productName="ESP32" compact />
      <MissingProductPhoto productId={6} requests={requests} productName="ESP8266" allowed={false} />
      <MissingProductPhoto productId={6} requests={requests} productName="ESP8266" allowed={false} compact />
    </>,
  );
  const buttons = () =>
    screen
      .getByRole('button')
      .elements()
      .map((button) => button.textContent);
  // Five views give three buttons: for product 6, which is not allowed, the card is a plain box
  // and the compact form renders nothing.
  expect(buttons()).toEqual(['درخواست عکس کالا', 'ESP32: تصویر ثبت نشدهدرخواست تصویر', 'درخواست تصویر']);
  const tile = screen.getByRole('button', { name: /^ESP32/ });

  await tile.click();
  await expect.element(screen.getByRole('dialog').getByText('ESP32')).toBeVisible();
  await screen.getByRole('button', { name: 'انصراف' }).click();
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  expect(requests.request).not.toHaveBeenCalled();

  await tile.click();
  await screen.getByRole('button', { name: 'ثبت درخواست' }).click();
  await expect.element(screen.getByText('درخواست عکس قبلاً ثبت شده است.')).toBeVisible();
  expect(requests.request).toHaveBeenCalledExactlyOnceWith(5);
  // Only the tile was clicked, yet all three views of product 5 change, because they listen to the
  // same `requests`.
  expect(screen.getByText('درخواست ثبت شد').elements()).toHaveLength(3);
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  // The card is no longer a button once its product is requested, so this loop meets the panel's
  // button and the compact one.
  for (const button of screen.getByRole('button').elements()) expect(button).toBeDisabled();
});

test.each<[string, Error]>([
  ['سقف درخواست‌ها پر شده است؛ بعداً دوباره تلاش کنید.', new PhotoCaptureException('photo_request_limit')],
  ['ثبت درخواست ممکن نشد؛ دوباره تلاش کنید.', new Error('offline')],
])('a wish that the shop refuses can be repeated: %s', async (message, refusal) => {
  const requests = new Requests();
  requests.refusal = refusal;
  const { screen } = await renderPage(
    <ZvToastHost>
      <MissingProductPhoto productId={5} requests={requests} productName="ESP32" />
    </ZvToastHost>,
  );
  const tile = screen.getByRole('button', { name: /^ESP32/ });
  await tile.click();
  await screen.getByRole('button', { name: 'ثبت درخواست' }).click();
  // The card does not draw `message` itself; the words come as a toast, hence the host around it.
  await expect.element(screen.getByText(message)).toBeVisible();
  await expect.element(tile).toBeEnabled();
});
