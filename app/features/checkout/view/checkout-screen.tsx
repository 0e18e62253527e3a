import {
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { objectList, objectMap } from '../../../base/json.ts';
import { plainText } from '../../../base/plain-text.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { afterTask } from '../../../toolkit/frames.ts';
import { LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { useBackGuard, useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useNextStep } from '../../../toolkit/pages/use-next-step.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useMedia } from '../../../toolkit/use-media.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import { needsPhone } from '../../account/view/needs-phone.ts';
import { PhoneCompletion } from '../../account/view/phone-completion.tsx';
import { useOrderPage } from '../../orders/view/use-order-page.tsx';
import { useBrowse } from '../../product-actions/view/use-browse.tsx';
import { useProductContext } from '../../product-actions/view/use-product-context.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { AddressStep } from './address-step.tsx';
import { CheckoutAmount } from './checkout-amount.tsx';
import { CheckoutFaults } from './checkout-notice.tsx';
import styles from './checkout-screen.module.css';
import { CheckoutScreenState } from './checkout-screen-state.ts';
import { CheckoutStepLine, CheckoutSteps, stepName } from './checkout-steps.tsx';
import { DeliveryStep } from './delivery-step.tsx';
import { OrderReceipt, PendingOrder } from './order-outcome.tsx';
import { ReviewStep } from './review-step.tsx';

interface CheckoutScreenProps {
  /** Shows the order that was placed last, whatever the cart holds. */
  readonly followsOrder?: boolean;
}

/** Makes an order of the cart, step by step, and stays with it until it is paid. */
export function CheckoutScreen(props: CheckoutScreenProps) {
  const { auth } = useAppState();
  return (
    <SessionGuard auth={auth}>
      <Checkout {...props} />
    </SessionGuard>
  );
}

function Checkout({ followsOrder }: CheckoutScreenProps) {
  const hub = useAppState();
  const context = useProductContext();
  const { route } = useRoute();
  const [checks] = useState(() => new FormChecks());
  const state = usePageData(
    () =>
      new CheckoutScreenState({
        hub,
        context,
        followsOrder,
        validate: () => checks.validate(),
        leadTo: (field) => afterTask(() => checks.showField(field)),
        blur: () => {
          dropFocus();
        },
        leave: () => context.stack.popToFirst(),
      }),
    (state) => void state.initialize(),
    ['orders'],
  );
  useBackGuard(() => state.refusesBack());
  const { checkout } = useListenable(state);
  const isInUse = usePlace(({ applicationState }) => applicationState === 'resumed');
  useEffect(() => {
    if (isInUse) state.comeBack();
    // The phone may end an application that nobody looks at.
    else checkout.keepChoices();
  }, [isInUse, state, checkout]);
  useEffect(() => hub.claimLine(), [hub]);
  const place = useRef<HTMLElement>(null);
  useNextStep(place, ...presentStep(state));
  useOrderPage(state.order);
  return (
    <div className={styles.page}>
      <AppBar title={checkout.isPlaced ? 'پیگیری سفارش' : 'تکمیل خرید'} />
      <Body state={state} place={place} checks={checks} onVerified={() => void route?.close()} />
    </div>
  );
}

const nothingToOrder = 'سبد خرید شما خالی است';

/** Where the shopper is, and how that is said; nowhere yet as long as it is not known. */
function presentStep(state: CheckoutScreenState): [string | undefined, string] {
  const { checkout, step, busy } = state;
  if (checkout.receipt) return ['receipt', 'پیگیری سفارش'];
  if (checkout.isUnsettled) return ['sent', busy ? 'در حال بررسی سفارش' : 'نتیجه سفارش را بررسی کنید'];
  if (state.hasNothingToOrder) return ['nothing', nothingToOrder];
  return [Object.keys(checkout.snapshot).length > 0 ? `${step}` : undefined, stepName(step)];
}

interface BodyProps {
  readonly state: CheckoutScreenState;
  /** Holds what belongs to the present step. */
  readonly place: RefObject<HTMLElement | null>;
  readonly checks: FormChecks;
}

function Body({ state, place, checks, onVerified }: BodyProps & { onVerified: () => void }) {
  const isPhoneWanted = useHub(needsPhone);
  const browse = useBrowse();
  const { receipt, isUnsettled, isPlaced, snapshot, message } = state.checkout;
  if (receipt)
    return (
      <Scrolling place={place}>
        <OrderReceipt state={state} />
      </Scrolling>
    );
  if (isUnsettled)
    return (
      <Scrolling place={place}>
        <PendingOrder state={state} />
      </Scrolling>
    );
  if (isPhoneWanted && !isPlaced) {
    return (
      <Scrolling place={place}>
        <div className={styles.content}>
          <PhoneCompletion onVerified={onVerified} />
        </div>
      </Scrolling>
    );
  }
  if (state.hasNothingToOrder)
    return (
      <Scrolling place={place}>
        <ZvEmpty
          icon="shopping_bag"
          title={nothingToOrder}
          message="محصولات را پیدا کنید و به سبد اضافه کنید."
          actionLabel="دیدن محصولات"
          onAction={browse}
        />
      </Scrolling>
    );
  if (Object.keys(snapshot).length > 0) return <Steps state={state} place={place} checks={checks} />;
  return state.isLoading ? (
    <div className={styles.loading}>
      <ZvSpinner size={40} label="در حال دریافت اطلاعات خرید" />
    </div>
  ) : (
    <ZvEmpty
      icon="shopping_bag"
      title="دریافت اطلاعات خرید انجام نشد"
      {...(message !== undefined && { message })}
      actionLabel="تلاش دوباره"
      onAction={() => void state.initialize()}
    />
  );
}

function Scrolling({ place, children }: Pick<BodyProps, 'place'> & { children: React.ReactNode }) {
  return (
    <div
      ref={(scroller) => {
        place.current = scroller;
      }}
      className={styles.scroller}
    >
      <ZvReadableColumn>{children}</ZvReadableColumn>
    </div>
  );
}

/** One decision after the other, with the sum always in sight where there is room for it. */
function Steps({ state, place: scroller, checks }: BodyProps) {
  const { step, checkout, busy } = state;
  const { message, snapshot } = checkout;
  // A small phone, one that lies on its side, or what a keyboard leaves.
  const isLow = useMedia('(height < 600px)');
  const isCompact = useScaledText(16) > 24 || isLow;
  const issues = objectList(snapshot.issues).map((issue) => plainText(issue.message));
  const faults = message === undefined ? issues : [message, ...issues];
  // biome-ignore lint/correctness/useExhaustiveDependencies: every step begins at its top
  const position = useMemo(() => new ListPosition(), [step]);
  useLayoutEffect(() => {
    scroller.current = position.element ?? null;
  }, [scroller, position]);
  const showFaults = useEffectEvent(() => {
    if (faults.length > 0) position.jumpTo(0);
  });
  useEffect(() => {
    // Whoever has asked for something below may have scrolled far past the answer.
    if (!busy) showFaults();
  }, [busy]);
  return (
    <>
      {!isCompact && <CheckoutSteps step={step} />}
      <PageProgress busy={busy} label="در حال بررسی خرید" />
      <LazyScroller key={step} position={position} className={styles.scroller ?? ''}>
        <ZvReadableColumn>
          <div className={styles.content}>
            {isCompact && <CheckoutStepLine step={step} />}
            <CheckoutFaults texts={faults} />
            {step === 0 && <AddressStep state={state} checks={checks} />}
            {step === 1 && <DeliveryStep state={state} checks={checks} />}
            {step === 2 && <ReviewStep state={state} />}
          </div>
          {isCompact && <Actions state={state} scroller={scroller} />}
        </ZvReadableColumn>
      </LazyScroller>
      {!isCompact && <Actions state={state} scroller={scroller} />}
    </>
  );
}

function FinalAmount({ checkout: { isReckoned, snapshot } }: Pick<CheckoutScreenState, 'checkout'>) {
  if (!isReckoned) {
    return <p className={styles.unreckoned}>هزینه ارسال و مبلغ نهایی در ادامه بررسی می‌شود.</p>;
  }
  return (
    <dl className={styles.total}>
      <CheckoutAmount
        label="مبلغ نهایی"
        isTotal
        snapshot={snapshot}
        value={objectMap(snapshot.totals).total}
      />
    </dl>
  );
}

const hindrances = {
  offer: 'مبلغ و موجودی را دوباره بررسی کنید.',
  issues: 'مشکل‌های سفارش بالای صفحه نوشته شده‌اند.',
  terms: 'برای ثبت سفارش، شرایط خرید را بپذیرید.',
} as const;

function Actions({ state, scroller }: Pick<BodyProps, 'state'> & { scroller: BodyProps['place'] }) {
  const { step, checkout, busy } = state;
  const id = useId();
  const isLast = step === 2;
  const hindrance = useUnhurried(isLast && !busy ? checkout.hindrance : undefined, busy);
  const label = useUnhurried(busy ? 'در حال بررسی…' : isLast ? 'ثبت سفارش' : 'ادامه', busy);
  const leadTo = (part: string) => {
    const place = scroller.current?.querySelector<HTMLElement>(`[data-part=${part}]`);
    place?.scrollIntoView({ block: 'center' });
    place?.querySelector<HTMLElement>('input, button')?.focus({ preventScroll: true });
  };
  return (
    <div className={styles.actions}>
      <ZvReadableColumn>
        <div className={styles.buttons}>
          {step > 0 && <FinalAmount checkout={checkout} />}
          {isLast && (
            <p id={id} className={styles.hindrance} data-free={!hindrance || undefined}>
              {hindrances[hindrance ?? 'terms']}
            </p>
          )}
          <Button
            variant="primary"
            icon={isLast ? 'lock' : 'arrow_forward'}
            iconAt={isLast ? 'start' : 'end'}
            busy={busy}
            decisive={isLast}
            // It can't order yet, but it leads to what is in the way.
            {...(hindrance && { 'aria-disabled': true, 'aria-describedby': id })}
            onClick={() => (hindrance ? leadTo(hindrance) : void (isLast ? state.submit() : state.next()))}
          >
            {label}
          </Button>
          {step > 0 && (
            // It comes where the last step had its way on: a second tap there would lead back.
            <Button variant="text" decisive busy={busy} onClick={() => state.previousStep()}>
              ویرایش مرحله قبل
            </Button>
          )}
        </div>
      </ZvReadableColumn>
    </div>
  );
}
