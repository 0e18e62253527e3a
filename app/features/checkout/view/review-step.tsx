import { memo } from 'react';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { plainText } from '../../../base/plain-text.ts';
import { ZvFold } from '../../../design/fold.tsx';
import { ZvImage } from '../../../design/photos/image.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvSku } from '../../../design/product/sku.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { LazyList } from '../../../toolkit/lists/lazy-scroller.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import type { CheckoutItem } from '../checkout-item.ts';
import { CheckoutAmount, CheckoutMoney } from './checkout-amount.tsx';
import { CheckoutHeading } from './checkout-heading.tsx';
import { CheckoutNotice } from './checkout-notice.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import styles from './review-step.module.css';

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

interface ItemsProps {
  readonly items: readonly CheckoutItem[];
  readonly snapshot: JsonObject;
}

/** Order summary: everything that is about to be ordered, and what it comes to. */
export function ReviewStep({ state }: StepProps) {
  const { checkout } = state;
  const { reviewItems: items, snapshot, quoteValid, busy } = checkout;
  const isOffered = useUnhurried(checkout.isOffered, busy);
  const totals = objectMap(snapshot.totals);
  return (
    <div className={styles.step}>
      <CheckoutHeading title="مرور سفارش" icon="shopping_bag" />
      {!items && (
        <CheckoutNotice error text="اطلاعات کالاهای سفارش کامل نیست. مبلغ و موجودی را دوباره بررسی کنید." />
      )}
      {items && <Items items={items} snapshot={snapshot} />}
      <Card>
        <dl className={styles.amounts}>
          {amounts.map(([key, label]) => {
            const value = totals[key];
            const isTotal = key === 'total';
            if (value === undefined || value === null || (isTotal && !isOffered)) return null;
            return (
              <CheckoutAmount key={key} label={label} isTotal={isTotal} snapshot={snapshot} value={value} />
            );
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
const Items = memo(function Items({ items, snapshot }: ItemsProps) {
  return (
    <LazyList
      items={items}
      keyOf={placeOf}
      tile={(item) => <Item item={item} snapshot={snapshot} />}
      gap={14}
      estimate={134}
      recycled
      label="کالاهای سفارش"
    />
  );
});

/** The lines of an order have no other name. */
const placeOf = (_: CheckoutItem, place: number) => place;

function Item({ item, snapshot }: { item: CheckoutItem; snapshot: JsonObject }) {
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
            <CheckoutMoney snapshot={snapshot} value={total} />
          </strong>
        </div>
      </div>
    </Card>
  );
}

function Terms({ state }: StepProps) {
  const { snapshot, termsAccepted, busy } = state.checkout;
  const { text, label, required } = objectMap(snapshot.terms);
  const words = plainText(text).trim();
  return (
    <>
      {words !== '' && <ZvFold title="شرایط خرید">{zvSentence(words)}</ZvFold>}
      {required === true && (
        <Card>
          <CheckboxTile
            title={zvSentence(plainText(label) || 'شرایط خرید را خواندم و می‌پذیرم')}
            checked={termsAccepted}
            disabled={busy}
            onChange={(isAccepted) => state.acceptTerms(isAccepted)}
          />
        </Card>
      )}
    </>
  );
}
