import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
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

/** Makes an order of the cart, step by step, and stays with it until it is paid. */
export function CheckoutScreen() {
  return (
    <SessionGuard>
      <Checkout />
    </SessionGuard>
  );
}

/** What the page shows: one of its steps, or what comes before and after them. */
type View = 'receipt' | 'sent' | 'phone' | 'loading' | 'steps';

function Checkout() {
  const hub = useAppState();
  const context = usePageContext();
  const { route } = useRoute();
  const [checks] = useState(() => new FormChecks());
  const state = usePageData(
    () =>
      new CheckoutScreenState({
        hub,
        context,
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
  }, [isInUse, state]);
  useEffect(() => hub.holdBackgroundTraffic(), [hub]);
  const view = useView(state);
  const place = useRef<HTMLElement>(null);
  useNextStep(place, ...presentStep(state, view));
  useOrderPage(state.order);
  return (
    <div className={styles.page}>
      <AppBar title={checkout.receipt ? 'پیگیری سفارش' : 'تکمیل خرید'} />
      {view === 'steps' && <Steps state={state} place={place} checks={checks} />}
      {view === 'loading' && <Loading state={state} />}
      {(view === 'receipt' || view === 'sent' || view === 'phone') && (
        <div
          ref={(scroller) => {
            place.current = scroller;
          }}
          className={styles.scroller}
        >
          <ZvReadableColumn>
            {view === 'receipt' && <OrderReceipt state={state} />}
            {view === 'sent' && <PendingOrder state={state} />}
            {view === 'phone' && (
              <div className={styles.content}>
                <PhoneCompletion onVerified={() => void route?.close()} />
              </div>
            )}
          </ZvReadableColumn>
        </div>
      )}
    </div>
  );
}

function useView({ checkout }: CheckoutScreenState): View {
  const isPhoneWanted = useHub(needsPhone);
  // An order that is answered at once does not look like one to be looked into.
  const isSent = useUnhurried(checkout.hasOpenOperation, checkout.busy);
  if (checkout.receipt) return 'receipt';
  if (isSent) return 'sent';
  if (isPhoneWanted) return 'phone';
  return checkout.isLoaded ? 'steps' : 'loading';
}

/** Where the shopper is, and how that is said; nowhere yet as long as it is not known. */
function presentStep({ busy, step }: CheckoutScreenState, view: View): [string | undefined, string] {
  if (view === 'receipt') return [view, 'پیگیری سفارش'];
  if (view === 'sent') return [view, busy ? 'در حال بررسی سفارش' : 'نتیجه سفارش را بررسی کنید'];
  return [view === 'steps' ? `${step}` : undefined, stepName(step)];
}

function Loading({ state }: { state: CheckoutScreenState }) {
  const { message } = state.checkout;
  if (message === undefined) {
    return (
      <div className={styles.loading}>
        <ZvSpinner size={40} label="در حال دریافت اطلاعات خرید" />
      </div>
    );
  }
  return (
    <ZvEmpty
      icon="shopping_bag"
      title="دریافت اطلاعات خرید انجام نشد"
      message={message}
      actionLabel="تلاش دوباره"
      onAction={() => void state.initialize()}
    />
  );
}

interface StepsProps {
  readonly state: CheckoutScreenState;
  /** Holds what belongs to the present step. */
  readonly place: RefObject<HTMLElement | null>;
  readonly checks: FormChecks;
}

/** One decision after the other, with the sum always in sight where there is room for it. */
function Steps({ state, place, checks }: StepsProps) {
  const { step, checkout, busy } = state;
  const { message, offer } = checkout;
  // A small phone, one that lies on its side, or what a keyboard leaves.
  const isLow = useMedia('(height < 600px)');
  const isCompact = useScaledText(16) > 24 || isLow;
  const faults = message === undefined ? offer.issues : [message, ...offer.issues];
  // biome-ignore lint/correctness/useExhaustiveDependencies: every step begins at its top
  const position = useMemo(() => new ListPosition(), [step]);
  useLayoutEffect(() => {
    place.current = position.element ?? null;
  }, [place, position]);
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
          {isCompact && <Actions state={state} />}
        </ZvReadableColumn>
      </LazyScroller>
      {!isCompact && <Actions state={state} />}
    </>
  );
}

function Actions({ state }: Pick<StepsProps, 'state'>) {
  const { step, checkout, busy } = state;
  const isLast = step === 2;
  const label = useUnhurried(busy ? 'در حال بررسی…' : isLast ? 'ثبت سفارش' : 'ادامه', busy);
  return (
    <div className={styles.actions}>
      <ZvReadableColumn>
        <div className={styles.buttons}>
          {step > 0 && <FinalAmount state={state} />}
          {isLast && checkout.offer.terms.required && (
            <p
              className={styles.terms}
              data-free={!(checkout.isOffered && checkout.awaitsTerms) || undefined}
            >
              برای ثبت سفارش، شرایط خرید را بپذیرید.
            </p>
          )}
          <Button
            variant="primary"
            icon={isLast ? 'lock' : 'arrow_forward'}
            iconAt={isLast ? 'start' : 'end'}
            busy={busy}
            decisive={isLast}
            disabled={isLast && !busy && !checkout.canSubmit}
            onClick={() => void (isLast ? state.submit() : state.next())}
          >
            {label}
          </Button>
          {/* The way on stands at one height in all steps. */}
          <Button
            variant="text"
            decisive
            busy={busy}
            className={step === 0 ? styles.free : undefined}
            onClick={() => state.previousStep()}
          >
            ویرایش مرحله قبل
          </Button>
        </div>
      </ZvReadableColumn>
    </div>
  );
}

/** An old sum is never called final. */
function FinalAmount({ state: { checkout, busy } }: Pick<StepsProps, 'state'>) {
  const isOffered = useUnhurried(checkout.isOffered, busy);
  if (!isOffered) return <p className={styles.open}>هزینه ارسال و مبلغ نهایی در ادامه بررسی می‌شود.</p>;
  return (
    <dl className={styles.total}>
      <CheckoutAmount label="مبلغ نهایی" amount={checkout.offer.totals.total} isTotal />
    </dl>
  );
}
