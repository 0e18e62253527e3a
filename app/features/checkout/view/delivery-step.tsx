import { useRef } from 'react';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Chip } from '../../../toolkit/controls/chip.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import type { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { RadioTile } from '../../../toolkit/controls/list-tile.tsx';
import { RadioGroup } from '../../../toolkit/controls/radio.tsx';
import { TextArea, TextField } from '../../../toolkit/controls/text-field.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { afterTask } from '../../../toolkit/frames.ts';
import { say } from '../../../toolkit/say.ts';
import type { ShippingPackage } from '../checkout-offer.ts';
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
  return state.checkout.offer.packages.map((parcel) => (
    <Package key={parcel.id} state={state} parcel={parcel} />
  ));
}

function Package({ state, parcel: { id, name, rates } }: StepProps & { parcel: ShippingPackage }) {
  const { shippingMethods, busy } = state.checkout;
  return (
    <div className={styles.group} data-field={`package.${id}`}>
      {name !== '' && <h3 className={styles.package}>{zvSentence(name)}</h3>}
      {rates.length === 0 && (
        <CheckoutNotice error text="برای این نشانی روش ارسال در دسترس نیست. نشانی را بررسی کنید." />
      )}
      <RadioGroup
        label={name || 'روش دریافت'}
        value={shippingMethods.get(id)}
        onChange={(rate) => state.chooseRate(id, rate)}
        className={styles.choices ?? ''}
      >
        {rates.map((rate) => (
          <Card key={rate.id} className={styles.choice}>
            <RadioTile
              value={rate.id}
              title={zvSentence(rate.label)}
              subtitle={<ZvMoneyText {...rate.cost} />}
              disabled={busy}
            />
          </Card>
        ))}
      </RadioGroup>
    </div>
  );
}

function PaymentMethods({ state }: StepProps) {
  const { offer, paymentMethod, busy } = state.checkout;
  if (offer.paymentMethods.length === 0)
    return <CheckoutNotice error text="در حال حاضر روش پرداختی برای این سفارش در دسترس نیست." />;
  return (
    <div data-field="payment">
      <RadioGroup
        label="روش پرداخت"
        value={paymentMethod}
        onChange={(id) => state.choosePaymentMethod(id)}
        className={styles.choices ?? ''}
      >
        {offer.paymentMethods.map(({ id, title, description }) => (
          <Card key={id} className={styles.choice}>
            <RadioTile
              value={id}
              title={zvSentence(title)}
              subtitle={description && zvSentence(description)}
              disabled={busy}
            />
          </Card>
        ))}
      </RadioGroup>
    </div>
  );
}

function Note({ state }: StepProps) {
  const { customerNote, busy } = state.checkout;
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
      value={customerNote}
      disabled={busy}
      onChange={(text) => state.setNote(text)}
    />
  );
}

function Coupons({ state }: StepProps) {
  const { coupons, busy } = state.checkout;
  const taken = useRef<HTMLDivElement>(null);
  const apply = async () => {
    if (!(await state.applyCoupon())) return;
    say('این کد برای این سفارش پذیرفته شد.');
    afterTask(() => taken.current?.scrollIntoView({ block: 'nearest' }));
  };
  return (
    <>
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
        onChange={(text) => state.writeCoupon(text)}
        onSubmit={() => void apply()}
        suffix={<IconButton icon="check" label="اعمال کد" busy={busy} onClick={() => void apply()} />}
      />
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
