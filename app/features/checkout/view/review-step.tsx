/*
 * Draws the review step of the checkout from the controller's current offer: the items, the
 * amounts, the terms and, when needed, a button to ask for a new quote. `ReviewStep` reads
 * everything from `state.checkout` and keeps nothing of its own beyond what `useUnhurried` does
 * with the offered flag. Taps go back through `state.quote` and `state.acceptTerms`. Missing items
 * do not empty the page: a notice takes their place while the amounts and terms stay.
 */
import { memo } from 'react';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { ZvFold } from '../../../design/fold.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { LazyList } from '../../../toolkit/lists/lazy-scroller.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import type { CheckoutItem } from '../checkout-item.ts';
import type { CheckoutOffer } from '../checkout-offer.ts';
import { CheckoutAmount } from './checkout-amount.tsx';
import { CheckoutHeading } from './checkout-heading.tsx';
import { CheckoutNotice } from './checkout-notice.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import styles from './review-step.module.css';

/**
 * Pairs of a key in `offer.totals` and its label. The order here is the order on screen, and `as
 * const` keeps the keys literal so that they can index the totals.
 */
const amounts = [
  ['subtotal', 'جمع کالاها'],
  ['discount', 'تخفیف'],
  ['shipping', 'ارسال'],
  ['fees', 'هزینه‌ها'],
  ['tax', 'مالیات'],
  ['total', 'مبلغ نهایی'],
] as const;

interface StepProps {
  readonly state: CheckoutScreenState;
}

/**
 * The items are required here, so `ReviewStep` has to rule out a missing list before it draws
 * them.
 */
interface ItemsProps {
  readonly items: readonly CheckoutItem[];
  readonly offer: CheckoutOffer;
}

/** Order summary: everything that is about to be ordered, and what it comes to. */
export function ReviewStep({ state }: StepProps) {
  const { checkout } = state;
  // `items` can be missing while there is still an offer. Either that or an invalid quote brings
  // up the button for a new quote.
  const { reviewItems: items, offer, quoteValid, busy } = checkout;
  const isOffered = useUnhurried(checkout.isOffered, busy);
  return (
    <div className={styles.step}>
      <CheckoutHeading title="مرور سفارش" icon="shopping_bag" />
      {!items && (
        <CheckoutNotice error text="اطلاعات کالاهای سفارش کامل نیست. مبلغ و موجودی را دوباره بررسی کنید." />
      )}
      {items && <Items items={items} offer={offer} />}
      <Card>
        <dl className={styles.amounts}>
          {amounts.map(([key, label]) => {
            const amount = offer.totals[key];
            const isTotal = key === 'total';
            // A row appears only if the offer has that amount. The final total also waits until
            // the order is offered: with a subtotal and a total but no valid offer, only the
            // subtotal is drawn.
            if (!amount || (isTotal && !isOffered)) return null;
            return <CheckoutAmount key={key} label={label} amount={amount} isTotal={isTotal} />;
          })}
        </dl>
      </Card>
      <Terms state={state} />
      {(!quoteValid || !items) && (
        <Button variant="outlined" icon="refresh" wide busy={busy} onClick={() => void state.quote()}>
          بررسی دوباره مبلغ و موجودی
        </Button>
      )}
    </div>
  );
}

/** Drawn anew only when the shop has told something else. */
const Items = memo(function Items({ items, offer }: ItemsProps) {
  // `memo` compares `items` and `offer` by reference, so ticking the terms leaves the list alone
  // as long as both objects stay the same. Each line's position is its key, which keeps two lines
  // of the same product apart.
  return (
    <LazyList
      items={items}
      keyOf={placeOf}
      tile={(item) => <Item item={item} offer={offer} />}
      gap={14}
      estimate={134}
      recycled
      label="کالاهای سفارش"
    />
  );
});

/** The lines of an order have no other name. */
const placeOf = (_: CheckoutItem, place: number) => place;

function Item({ item, offer }: { item: CheckoutItem; offer: CheckoutOffer }) {
  // The image and the code are optional: an undefined image or an empty `sku` leaves out its
  // element. The total goes through `offer.money`, so it must be drawn with the offer it came
  // with.
  const { image, name, sku, quantity, total } = item;
  return (
    <Card className={styles.item}>
      {image !== undefined && (
        <ZvImage url={image} width={64} height={64} fit="contain" radius={12} compactFeedback />
      )}
      <div className={styles.words}>
        <ZvProductName text={name} className={styles.name} />
        {sku !== '' && <ZvSku code={sku} />}
        <div className={styles.sum}>
          <span>تعداد: {persianDecimal(quantity)}</span>
          <strong>
            <ZvMoneyText {...offer.money(total)} />
          </strong>
        </div>
      </div>
    </Card>
  );
}

function Terms({ state }: StepProps) {
  const { offer, termsAccepted, busy } = state.checkout;
  // `text` and `required` are independent. With an empty text and `required` true there is only
  // the checkbox, and a text that is not required shows without one. An empty label falls back to
  // the standard sentence.
  const { text, label, required } = offer.terms;
  return (
    <>
      {text !== '' && <ZvFold title="شرایط خرید">{zvSentence(text)}</ZvFold>}
      {required && (
        <Card>
          <CheckboxTile
            title={zvSentence(label || 'شرایط خرید را خواندم و می‌پذیرم')}
            checked={termsAccepted}
            disabled={busy}
            onChange={(isAccepted) => state.acceptTerms(isAccepted)}
          />
        </Card>
      )}
    </>
  );
}
