/*
 * Shows the dialog that sends or receives a product link over Bluetooth and gives the link back as
 * the dialog's result. ExchangeDialog makes the ExchangeDialogState and disposes of it together
 * with the view, and Exchange redraws on its notifications. No exchange begins until the start
 * button is pressed. Only the button that opens the product closes the dialog with a link.
 */
import { useLayoutEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ShrunkLine } from '../../../design/text/shrunk.tsx';
import type { Product } from '../../../domain/product.ts';
import type { StoreLink } from '../../../domain/store-link.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { productIdUrl } from '../../links/page-paths.ts';
import { ExchangeDialogState, type ExchangeWord } from '../exchange-dialog-state.ts';
import styles from './exchange-dialog.module.css';

/**
 * ready and scanning have no entry, since their texts depend on the direction or on the codes
 * found; messageOf supplies them.
 */
const messages: Partial<Readonly<Record<ExchangeWord, string>>> = {
  starting: 'در حال آماده‌سازی بلوتوث…',
  advertising: 'کد زیر را در دستگاه گیرنده انتخاب کنید. پیوند تا یک دقیقه در دسترس است.',
  reading: 'در حال دریافت پیوند…',
  received: 'پیوند عمومی زیر دریافت شد. صفحهٔ کالا را باز می‌کنید؟',
  denied: 'اجازهٔ دسترسی داده نشد. مجوز بلوتوث را در تنظیمات برنامه بررسی کنید.',
  location: 'برای جست‌وجو در این نسخهٔ اندروید، مکان دستگاه را روشن کنید.',
  disabled: 'بلوتوث خاموش است. آن را روشن کنید و دوباره تلاش کنید.',
  unsupported: 'این دستگاه از این روش اشتراک‌گذاری پشتیبانی نمی‌کند.',
  empty: 'فرستنده‌ای پیدا نشد. بلوتوث هر دو دستگاه را بررسی کنید.',
  expired: 'زمان اشتراک‌گذاری به پایان رسید.',
  stopped: 'اشتراک‌گذاری متوقف شد.',
  invalid: 'پیوند معتبر کالا دریافت نشد.',
  failed: 'اتصال برقرار نشد. دو دستگاه را نزدیک هم قرار دهید و دوباره تلاش کنید.',
};

/** Older phones show only so many digits of a code, the last ones. */
const shortCode = 6;

/** Sends the product to a phone nearby, or takes one from there; the result is the link to open. */
export function showExchangeDialog(
  stack: PageStackController,
  product?: Product,
): Promise<StoreLink | undefined> {
  // The result is undefined if the dialog is closed without a link.
  return showDialog<StoreLink>(stack, {
    view: (route) => <ExchangeDialog product={product} onClose={(link) => route.close(link)} />,
  });
}

function ExchangeDialog({
  product,
  onClose,
}: {
  product: Product | undefined;
  /**
   * Called without a link when the shopper leaves.
   */
  onClose: (link?: StoreLink) => void;
}) {
  const { channels } = useAppState().platform;
  const [state, setState] = useState<ExchangeDialogState>();
  // The new one takes the radio from whoever had it, so it is made only for a dialog that is really there.
  useLayoutEffect(() => {
    const made = new ExchangeDialogState(channels, product);
    setState(made);
    // Runs on unmounting and also when the channels or the product change, so the old exchange has
    // ended before the next one is made.
    return () => made.dispose();
  }, [channels, product]);
  // The first render has no state yet and draws nothing. The layout effect sets it before the
  // browser paints, so no empty dialog is seen.
  return state && <Exchange state={state} onClose={onClose} />;
}

function Exchange({ state, onClose }: { state: ExchangeDialogState; onClose: (link?: StoreLink) => void }) {
  const { product, sending, running, code, codes, link } = useListenable(state);
  // Serves as stop and as close. cancel does nothing if no exchange is running, and it neither
  // changes the state nor notifies, so the text does not switch while the dialog goes away.
  const leave = () => {
    onClose();
    state.cancel();
  };
  // Stop and close have different keys, so React makes a new button when the exchange ends instead
  // of relabelling the one under the finger. A link takes the place of the start button, and an
  // unsupported device gets neither. The progress bar shows only while running with nothing to
  // look at: no own code and no codes to pick from. The buttons for codes are keyed by place, so
  // when the list changes, a button stays and gets another code.
  return (
    <AlertDialog
      icon={<Icon name={sending ? 'bluetooth_connected' : 'bluetooth_searching'} />}
      title={sending ? 'ارسال با بلوتوث' : 'دریافت کالا با بلوتوث'}
      actions={
        <>
          <Button key={running ? 'stop' : 'close'} variant="text" onClick={leave}>
            {running ? 'توقف' : 'بستن'}
          </Button>
          {link ? (
            <Button onClick={() => onClose(link)}>باز کردن کالا</Button>
          ) : (
            !running &&
            state.state !== 'unsupported' && (
              <Button onClick={() => void state.start()}>{startLabel(state)}</Button>
            )
          )}
        </>
      }
    >
      <div className={styles.exchange}>
        {product && <ZvProductName text={product.name} maxLines={2} className={styles.product} />}
        <p aria-live="polite">{messageOf(state)}</p>
        {running && code === undefined && codes.length === 0 && <LinearProgress label={messageOf(state)} />}
        {code !== undefined && <OwnCode key={code} code={code} />}
        {codes.map((other, place) => (
          <Button
            // biome-ignore lint/suspicious/noArrayIndexKey: a button that gets another code must be read anew
            key={place}
            variant="outlined"
            icon="bluetooth"
            decisive
            onClick={() => void state.pick(other)}
          >
            <bdi dir="ltr">{other}</bdi>
          </Button>
        ))}
        {link?.productId !== undefined && (
          <p className={styles.address} dir="ltr">
            {breakable(productIdUrl(link.productId).toString())}
          </p>
        )}
      </div>
    </AlertDialog>
  );
}

/**
 * A code of 13 digits such as 1234567890123 gets a note with 890123, while one of exactly six gets
 * none. The two control characters around the digits isolate them as left-to-right within the
 * Persian sentence.
 */
function OwnCode({ code }: { code: string }) {
  return (
    <div>
      <ShrunkLine className={styles.code}>
        <bdi dir="ltr">{code}</bdi>
      </ShrunkLine>
      {code.length > shortCode && (
        <p className={styles.note}>
          {`در گیرنده‌های قدیمی، شش رقم آخر را انتخاب کنید.  \u2066${code.slice(-shortCode)}\u2069`}
        </p>
      )}
    </div>
  );
}

/** A long address may be broken before its path. */
function breakable(address: string) {
  // The search begins behind the two slashes of the scheme, so it finds the one that opens the
  // path. The address for product 42 is thus split into scheme with host and /product/id/42/. It
  // has to be an https address with a path.
  const path = address.indexOf('/', 'https://'.length);
  return (
    <>
      {address.slice(0, path)}
      <wbr />
      {address.slice(path)}
    </>
  );
}

function startLabel({ state, sending }: ExchangeDialogState): string {
  // The button is shown only while nothing runs, so any state but ready means that an attempt has
  // already ended.
  if (state !== 'ready') return 'تلاش دوباره';
  return sending ? 'شروع ارسال' : 'شروع جست‌وجو';
}

function messageOf({ state, sending, codes }: ExchangeDialogState): string {
  // Scanning comes first because its text changes with the list: searching while it is empty,
  // choosing once it has codes.
  if (state === 'scanning') {
    return codes.length === 0 ? 'جست‌وجوی دستگاه‌های نزدیک…' : 'کد روی صفحهٔ فرستنده را انتخاب کنید.';
  }
  // Of all states only ready gets past the table, so the last two texts are what the shopper reads
  // before she starts.
  return (
    messages[state] ??
    (sending
      ? 'تا یک دقیقه دستگاه‌های نزدیک می‌توانند پیوند عمومی این کالا را بخوانند. اطلاعات حساب فرستاده نمی‌شود.'
      : 'در دستگاه فرستنده «ارسال با بلوتوث» را بزنید. سپس کد روی صفحهٔ آن را اینجا انتخاب کنید.')
  );
}
