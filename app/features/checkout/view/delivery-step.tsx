import { useLayoutEffect, useRef } from 'react';
import { type JsonObject, objectList, textForm } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { Form, useFieldFault } from '../../../toolkit/controls/form.tsx';
import type { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { RadioTile } from '../../../toolkit/controls/list-tile.tsx';
import { RadioGroup } from '../../../toolkit/controls/radio.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { say } from '../../../toolkit/say.ts';
import { CheckoutMoney } from './checkout-amount.tsx';
import { CheckoutHeading } from './checkout-heading.tsx';
import { CheckoutNotice } from './checkout-notice.tsx';
import type { CheckoutScreenState } from './checkout-screen-state.ts';
import styles from './delivery-step.module.css';

interface StepProps {
  readonly state: CheckoutScreenState;
}

/** How the goods travel, and how they are paid. */
export function DeliveryStep({ state, checks }: StepProps & { checks: FormChecks }) {
  return (
    <Form checks={checks} className={styles.step}>
      <CheckoutHeading title="روش دریافت" icon="local_shipping" />
      <Packages state={state} />
      <CheckoutHeading title="روش پرداخت" icon="account_balance_wallet" />
      <PaymentMethods state={state} />
      <Note state={state} />
      <Coupons state={state} />
    </Form>
  );
}

function Packages({ state }: StepProps) {
  return objectList(state.checkout.snapshot.shipping_packages).map((parcel) => (
    <Package key={textForm(parcel.package_id)} state={state} parcel={parcel} />
  ));
}

function Package({ state, parcel }: StepProps & { parcel: JsonObject }) {
  const { snapshot, choices, busy } = state.checkout;
  const { shippingMethods } = choices;
  const id = textForm(parcel.package_id);
  const title = plainText(parcel.name);
  const offered = objectList(parcel.rates);
  const fault = useFieldFault(() => (shippingMethods.has(id) ? undefined : 'روش ارسال را انتخاب کنید.'));
  return (
    <div className={styles.group}>
      {title !== '' && <h3 className={styles.package}>{zvSentence(title)}</h3>}
      {offered.length === 0 && (
        <CheckoutNotice
          error
          isFault={fault !== undefined}
          text="برای این نشانی روش ارسال در دسترس نیست. نشانی را بررسی کنید."
        />
      )}
      <RadioGroup
        label={title || 'روش دریافت'}
        value={shippingMethods.get(id)}
        onChange={(rate) => state.chooseRate(id, rate)}
        error={offered.length > 0 ? fault : undefined}
        className={styles.choices ?? ''}
      >
        {offered.map((rate) => (
          <Card key={textForm(rate.id)} className={styles.choice}>
            <RadioTile
              value={textForm(rate.id)}
              title={zvSentence(plainText(rate.label))}
              subtitle={<CheckoutMoney snapshot={snapshot} value={rate.cost} />}
              disabled={busy}
            />
          </Card>
        ))}
      </RadioGroup>
    </div>
  );
}

function PaymentMethods({ state }: StepProps) {
  const { snapshot, choices, busy } = state.checkout;
  const { paymentMethod } = choices;
  const methods = objectList(snapshot.payment_methods);
  const fault = useFieldFault(() => (paymentMethod === '' ? 'روش پرداخت را انتخاب کنید.' : undefined));
  if (methods.length === 0) {
    return (
      <CheckoutNotice
        error
        isFault={fault !== undefined}
        text="در حال حاضر روش پرداختی برای این سفارش در دسترس نیست."
      />
    );
  }
  return (
    <RadioGroup
      label="روش پرداخت"
      value={paymentMethod}
      onChange={(id) => state.choosePaymentMethod(id)}
      error={fault}
      className={styles.choices ?? ''}
    >
      {methods.map(({ id, title, description }) => (
        <Card key={textForm(id)} className={styles.choice}>
          <RadioTile
            value={textForm(id)}
            title={zvSentence(plainText(title))}
            subtitle={plainText(description) && zvSentence(plainText(description))}
            disabled={busy}
          />
        </Card>
      ))}
    </RadioGroup>
  );
}

function Note({ state }: StepProps) {
  const { choices, busy } = state.checkout;
  const isLarge = useScaledText(16) > 24;
  return (
    <TextArea
      label="توضیحات سفارش (اختیاری)"
      labelAbove={isLarge}
      prefix="notes"
      rows={1}
      maxLength={1000}
      counter
      className={styles.note}
      value={choices.customerNote}
      disabled={busy}
      onChange={(text) => state.setNote(text)}
    />
  );
}

function Coupons({ state }: StepProps) {
  const { choices, busy } = state.checkout;
  const { coupons } = choices;
  const apply = async () => {
    if (await state.applyCoupon()) say('این کد برای این سفارش پذیرفته شد.');
  };
  const taken = useRef<HTMLDivElement>(null);
  const known = useRef(coupons.length);
  // Whoever has typed a code sees that it was taken.
  useLayoutEffect(() => {
    if (!busy && coupons.length > known.current) taken.current?.scrollIntoView({ block: 'nearest' });
    if (!busy) known.current = coupons.length;
  }, [busy, coupons.length]);
  return (
    <>
      <div data-field="coupon">
        <TextField
          label="کد تخفیف"
          prefix="sell"
          dir="ltr"
          autoCapitalize="off"
          autoComplete="off"
          spellCheck={false}
          enterKeyHint="done"
          value={state.couponText}
          disabled={busy}
          error={state.refusedCoupon !== undefined && 'این کد برای این سفارش پذیرفته نشد.'}
          onChange={(text) => state.writeCoupon(text)}
          onSubmit={() => void apply()}
          suffix={<IconButton icon="check" label="اعمال کد" busy={busy} onClick={() => void apply()} />}
        />
      </div>
      {coupons.length > 0 && (
        <div ref={taken} className={styles.coupons}>
          {coupons.map((code) => (
            <Chip
              key={code}
              disabled={busy}
              removeLabel={`حذف کد ${code}`}
              onRemove={() => state.removeCoupon(code)}
            >
              <bdi dir="ltr">{code}</bdi>
            </Chip>
          ))}
        </div>
      )}
    </>
  );
}
