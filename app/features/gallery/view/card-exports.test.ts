/*
 * Drives `CardExports` with fakes for the phone's question, the page's own question and the card
 * maker, and reads the outcome from those fakes and from the toast that stands at the end. Each
 * test gets its own set from `open()`, in which everything succeeds; a test then spoils one step
 * or changes what is shown in the middle of one.
 */
import { expect, test, vi } from 'vitest';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { plainLook } from '../../../design/theme/plain-look.testing.ts';
import { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import { GalleryPhotoTarget } from '../../../domain/gallery-photo-target.ts';
import { Product } from '../../../domain/product.ts';
import { ProductImage } from '../../../domain/product-image.ts';
import { HostError } from '../../../platform/platform.ts';
import { CardExports } from './card-exports.ts';

const product = new Product({ id: 7, name: 'رله' });

/**
 * The file name goes into both the address and the photo key, so two names give two targets that
 * differ in everything compared except the product.
 */
function targetOf(file: string): GalleryPhotoTarget {
  const key = `2024/05/${file}.jpg`;
  const src = `https://media.zelvora.example/${key}`;
  const target = GalleryPhotoTarget.resolve(new ProductImage({ src, viewer_photo_key: `upload/${key}` }), 7);
  if (!target) throw new Error('No target');
  return target;
}
const relay = targetOf('relay');

function open() {
  const toasts = new ToastPresenter(
    new ZvNativeFeedback(undefined, () => plainLook),
    undefined,
    new FakeClock(),
  );
  // Stays changeable on purpose of the tests: `CardExports` holds this very object, so a change
  // made during `render` or `save` is seen at its next check.
  const shown = {
    isShown: true,
    target: relay as GalleryPhotoTarget | undefined,
    selectedPhotoOwner: 7,
    publicProduct: (id: number) => (id === 7 ? product : undefined),
  };
  const cards = {
    render: vi.fn(async () => new Uint8Array([1])),
    save: vi.fn(async (): Promise<string | undefined> => 'Pictures'),
    share: vi.fn(async () => true),
  };
  // Both questions are answered with yes unless a test queues another answer for the next call.
  const confirm = vi.fn(async (): Promise<boolean | undefined> => true);
  const ask = vi.fn(async (): Promise<boolean | undefined> => true);
  const exports = new CardExports({
    shown,
    cards,
    context: { mounted: true, isCurrent: true, toasts, device: undefined },
    phone: { confirm },
    ask,
    brightness: () => 'light',
  });
  // Kind and text of the toast that stands now, or undefined without one.
  const told = async () => {
    await new Promise((resolve) => setTimeout(resolve)); // the phone has declined to show it
    return toasts.card && [toasts.card.kind, toasts.card.text];
  };
  return { exports, shown, cards, confirm, ask, told };
}

test('a card is saved once the shopper agrees, whoever asks', async () => {
  const { exports, cards, confirm, ask, told } = open();
  // A no from the phone is final: the page's own question isn't put after it.
  confirm.mockResolvedValueOnce(false);
  await exports.saveCard(relay, product);
  expect([cards.render, ask].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  // When the phone can't ask, the second question decides, and one that is closed without an
  // answer counts as a no.
  for (const answer of [undefined, false]) {
    confirm.mockResolvedValueOnce(undefined);
    ask.mockResolvedValueOnce(answer);
    await exports.saveCard(relay, product);
  }
  expect(cards.render).not.toHaveBeenCalled();
  // The queued answers are used up, so the phone says yes again.
  await exports.saveCard(relay, product);
  expect(cards.save).toHaveBeenCalledWith(
    new Uint8Array([1]),
    expect.stringMatching(/^zelvora-7-[0-9]+\.png$/),
  );
  expect(await told()).toEqual(['success', 'کارت در پوشهٔ Pictures ذخیره شد.']);
});

test('one card is made at a time', async () => {
  const { exports, cards } = open();
  // The first call takes the lock before its first wait, so the other two return at once: one card
  // is made and shared, none saved.
  await Promise.all([
    exports.exportCard(relay, product, { save: false }),
    exports.exportCard(relay, product, { save: true }),
    exports.saveCard(relay, product),
  ]);
  expect([cards.render, cards.share, cards.save].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);
  expect(exports.exporting).toBe(false);
});

test('a shopper who turns to another photo meanwhile gets no card, and no word of it', async () => {
  const { exports, cards, shown, told } = open();
  await exports.exportCard(targetOf('sensor'), product, { save: true });
  expect(cards.render).not.toHaveBeenCalled();
  // Here the photo changes while the card is being made, so the check after `render` has to catch
  // it.
  cards.render.mockImplementationOnce(async () => {
    shown.target = targetOf('sensor');
    return new Uint8Array([1]);
  });
  await exports.exportCard(relay, product, { save: true });
  expect([cards.save.mock.calls.length, await told(), exports.exporting]).toEqual([0, undefined, false]);
});

test.each([
  ['render', new Error('No photo'), /^کارت کالا آماده نشد/],
  ['save', new HostError('gallery_card_permission'), /^برای ذخیرهٔ کارت، دسترسی/],
  ['save', new HostError('io'), /^عملیات کارت کالا انجام نشد/],
  ['save', undefined, /^کارت کالا آماده نشد/],
] as const)('a failure to %s (%s) is told', async (step, failure, message) => {
  const { exports, cards, shown, told } = open();
  const fail = async () => {
    if (failure) throw failure;
    // For `save`, undefined means that no folder was written to, which has to be told like an
    // error.
    return undefined as never;
  };
  cards[step].mockImplementation(fail);
  await exports.exportCard(relay, product, { save: true });
  expect(await told()).toEqual(['error', expect.stringMatching(message)]);
  expect(exports.exporting).toBe(false);

  // Who has left the gallery hears nothing more of it.
  const left = open();
  // The gallery goes first and the step fails after it, so the failure arrives when nobody is
  // there to read it.
  left.cards[step].mockImplementation(async () => {
    left.shown.isShown = false;
    return fail();
  });
  await left.exports.exportCard(relay, product, { save: true });
  expect([await left.told(), shown.isShown]).toEqual([undefined, true]);
});
