import { plainText } from '../../../base/plain-text.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import type { Order } from '../../orders/order.ts';
import { orderStatus } from '../../orders/order-states.ts';
import { BankTransferDetails } from '../../orders/view/bank-transfer-details.tsx';
import { CheckoutFaults, CheckoutNotice } from './checkout-notice.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import styles from './order-outcome.module.css';

interface OutcomeProps {
  readonly state: CheckoutScreenState;
}

/** An order was sent, and there is none yet: its outcome is open, or the shop has refused it. */
export function PendingOrder({ state }: OutcomeProps) {
  const { busy, message, rejection, objections } = state.checkout;
  return (
    <div className={styles.outcome}>
      <Head
        icon="pending_actions"
        title="نتیجه سفارش را بررسی کنید"
        text="درخواست شما شناسه پیگیری دارد. برای جلوگیری از سفارش تکراری، ابتدا نتیجه همین درخواست بررسی می‌شود."
      />
      <CheckoutFaults texts={message === undefined ? [] : [message]} />
      {objections.map(
        (text, place) =>
          // biome-ignore lint/suspicious/noArrayIndexKey: two products may be refused in the same words
          text !== '' && <CheckoutNotice key={place} error text={text} />,
      )}
      <Button icon="refresh" busy={busy} onClick={() => void state.recover()}>
        بررسی نتیجه
      </Button>
      {rejection ? (
        <Button key="revise" variant="tonal" decisive busy={busy} onClick={() => void state.revise()}>
          اصلاح سبد و بررسی دوباره
        </Button>
      ) : (
        <Button key="again" variant="text" decisive busy={busy} onClick={() => void state.retrySubmission()}>
          تلاش دوباره همین درخواست
        </Button>
      )}
      {busy && <LinearProgress label="در حال بررسی سفارش" />}
    </div>
  );
}

/** The order is placed: how it stands, how it can be paid, and the ways out. */
export function OrderReceipt({ state }: OutcomeProps) {
  const { busy, message, cartReviewRequired } = state.checkout;
  const { order, isPaymentOpen } = state;
  if (!order) return null;
  return (
    <div className={styles.outcome}>
      <Head
        icon="receipt_long"
        title={order.title}
        text={isPaymentOpen ? 'در حال بررسی پرداخت…' : shownStatus(order)}
      />
      {cartReviewRequired && (
        <>
          <CheckoutNotice text="سفارش ثبت شد. تغییرات تازه سبد خرید برای بررسی باقی مانده‌اند." />
          <Button variant="outlined" icon="shopping_bag" onClick={() => void state.reviewCart()}>
            بررسی سبد خرید
          </Button>
        </>
      )}
      <BankTransferDetails transfer={order.bankTransfer} />
      {order.payment.supported && (
        <Button icon="credit_card" decisive busy={busy || isPaymentOpen} onClick={() => void state.pay()}>
          پرداخت سفارش
        </Button>
      )}
      <CheckoutFaults texts={message === undefined ? [] : [message]} />
      <Button variant="outlined" icon="refresh" busy={busy} onClick={() => void state.recover()}>
        به‌روزرسانی وضعیت
      </Button>
      <Button variant="tonal" icon="local_shipping" onClick={() => void state.showOrders()}>
        سفارش‌های من
      </Button>
    </div>
  );
}

function shownStatus({ status, statusLabel, bankTransfer }: Order): string {
  const slug = plainText(status);
  if (slug === 'on-hold' && bankTransfer) return 'در انتظار واریز';
  const known = orderStatus(slug);
  return known === slug ? statusLabel || slug : known;
}

function Head({ icon, title, text }: { icon: IconName; title: string; text: string }) {
  return (
    <div className={styles.head}>
      <Icon name={icon} size={56} />
      <h2>{title}</h2>
      {/* After a payment the order stands otherwise. */}
      <p aria-live="polite">{zvSentence(text)}</p>
    </div>
  );
}
