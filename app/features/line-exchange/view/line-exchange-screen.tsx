/*
 * Shows one exchange as a single page whose heading, text, code, list and buttons follow from the
 * stage of an ExchangeViewState. That object is built from the exchange, the camera, the device
 * and the route, started in an effect and disposed with it. Presses call its methods, and its
 * notices bring about the next drawing. The parts read its getters directly, so a change without a
 * notice stays unseen. When protection of the screen is missing, a placeholder takes the place of
 * the page while the exchange itself runs on.
 */
import { memo, type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import type { Clock } from '../../../base/clock.ts';
import { SecureProductPhoto } from '../../../design/photos/protection/secure-product-photo.tsx';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { CheckboxTile, ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { useDevice } from '../../../toolkit/device.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import {
  preparePeerCamera,
  scanPeerEnvelope,
  scanPeerPairing,
} from '../../qr-codes/view/product-qr-scanner.tsx';
import type { ExchangeLine } from '../exchange-batch.ts';
import { ExchangeCode } from './exchange-code.tsx';
import { type ExchangeStage, type ExchangeView, ExchangeViewState } from './exchange-view-state.ts';
import styles from './line-exchange-screen.module.css';

/** Passes a list to a phone that lies beside this one, or takes one from it. */
export function LineExchangeScreen({ exchange }: { exchange: ExchangeView }) {
  // Lives outside the protected part, so the exchange begins, and a receiver's code is made, even
  // while only the placeholder is drawn.
  const state = useExchange(exchange);
  const title = exchange.source ? 'ارسال حضوری' : 'دریافت حضوری';
  return (
    <SecureProductPhoto enabled placeholder={<Unprotected title={title} />} className={styles.secured}>
      <Exchange state={state} title={title} />
    </SecureProductPhoto>
  );
}

/**
 * Gets the title and nothing else, so no line or code of the exchange can end up on an unprotected
 * screen.
 */
function Unprotected({ title }: { title: string }) {
  return (
    <div className={styles.page}>
      <AppBar title={title} />
      <p className={styles.unprotected}>
        نمایش فهرست به محافظت از صفحه نیاز دارد. اگر این پیام باقی ماند، به صفحهٔ قبل برگردید.
      </p>
    </div>
  );
}

function useExchange(exchange: ExchangeView): ExchangeViewState {
  const { channels } = useAppState().platform;
  const context = usePageContext();
  const device = useDevice();
  const { route } = useRoute();
  // A change in one of these dependencies makes a new state and disposes the old one, and
  // disposing closes the exchange that both would share. They must therefore stay the same objects
  // as long as the page is open.
  const state = useMemo(() => {
    const camera = {
      prepare: () => preparePeerCamera(context, channels),
      scanPairing: () => scanPeerPairing(context, channels),
      scanEnvelope: () => scanPeerEnvelope(context, channels),
    };
    return new ExchangeViewState(exchange, { camera, device, route });
  }, [exchange, channels, context, device, route]);
  // Listeners and timers are set up here and not while drawing, so that each start is paired with
  // a dispose. Taking the page away thus also ends the exchange and clears its codes.
  useEffect(() => {
    state.start();
    return () => state.dispose();
  }, [state]);
  return state;
}

/** Drawn anew only when the exchange says so: what it has forgotten on its way out stays until the page has gone. */
const Exchange = memo(function Exchange({ state, title }: { state: ExchangeViewState; title: string }) {
  const { stage, qr, deadline, busy, batch, lines, view } = useListenable(state);
  // One position serves the whole exchange. The layout effect below resets it before the browser
  // paints, so a new stage doesn't appear for a moment at the old offset.
  const [position] = useState(() => new ListPosition());
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage is read from its beginning
  useLayoutEffect(() => position.jumpTo(0), [position, stage]);
  // The batch comes first because a receiver has no source. A sender has no batch while choosing,
  // nor once it is sealed, and then the source still tells the kind.
  const isOrder = (batch ?? view.source)?.kind === 'order';
  const heading = stage === 'choose' && isOrder ? 'انتخاب اقلام سفارش' : titles[stage];
  // True for a receiver until createPairing has answered. The progress bar for this case stands
  // beside the empty code, so the general one for busy is left out then and two bars never show
  // together.
  const isPreparing = stage === 'pairing' && qr === undefined;
  return (
    <div className={styles.page}>
      <AppBar title={title} />
      <LazyScroller position={position} className={styles.rest ?? ''}>
        <div className={styles.content}>
          <div aria-live="polite">
            <h2 className={styles.title}>{heading}</h2>
            <p className={styles.text}>{stage === 'failed' ? state.failure : explanations[stage]}</p>
          </div>
          {(qr !== undefined || isPreparing) && <ExchangeCode code={qr} label={heading} />}
          {deadline !== undefined && stage !== 'failed' && (
            <Countdown clock={state.clock} deadline={deadline} />
          )}
          {isPreparing && (
            <div className={styles.preparing}>
              <LinearProgress label="در حال انجام" />
            </div>
          )}
          {stage === 'choose' && <ChoiceNotes state={state} />}
          {(stage === 'preview' || stage === 'receipt') && (
            <h3 className={styles.kind}>{isOrder ? 'اقلام سفارش' : 'فهرست کالاها'}</h3>
          )}
          {busy && !isPreparing && <LinearProgress label="در حال انجام" />}
          {lines.length > 0 && (
            <LazyList
              items={lines}
              keyOf={idOf}
              tile={(line) => <Line line={line} state={state} />}
              gap={12}
              estimate={74}
            />
          )}
          {stage !== 'choose' && <MainButton state={state} />}
          {/* What has just been received must not go with the tap that asked for it. */}
          <Button variant="outlined" wide decisive={stage === 'preview'} onClick={() => state.leave()}>
            {stage === 'preview' ? 'رد فهرست' : 'بستن'}
          </Button>
        </div>
      </LazyScroller>
      {/* Stays in sight, since below a long cart it would be far to go. */}
      {stage === 'choose' && lines.length > 0 && (
        <div className={styles.foot}>
          <div className={styles.choice}>
            {state.tooLarge && (
              <p className={styles.warning}>این فهرست در یک کد جا نمی‌شود. چند ردیف را از انتخاب خارج کنید.</p>
            )}
            <MainButton state={state} />
          </div>
        </div>
      )}
    </div>
  );
});

/**
 * Keyed by the stage type, so a new stage doesn't compile until it has a title here.
 */
const titles: Readonly<Record<ExchangeStage, string>> = {
  choose: 'انتخاب کالاها',
  review: 'بررسی پیش از ارسال',
  pairing: 'کد دریافت',
  reply: 'کد پاسخ',
  preview: 'بررسی فهرست دریافتی',
  receipt: 'فهرست پذیرفته شد',
  failed: 'تبادل کامل نشد',
};

/**
 * Leaves out the failed stage, whose text comes from the state because running out of time reads
 * differently from other failures. The 20 is written out here and again in ChoiceNotes, while the
 * state checks mostLines, so a change of the limit concerns these texts too.
 */
const explanations: Readonly<Record<Exclude<ExchangeStage, 'failed'>, string>> = {
  choose: 'تا ۲۰ ردیف انتخاب کنید. فقط شناسه، کد کالا و تعداد با دستگاه روبه‌رو به اشتراک گذاشته می‌شود.',
  review: 'کالاها و تعداد را بررسی کنید. پس از تأیید، کد پاسخ را فقط به گیرنده نشان دهید.',
  pairing: 'این کد خصوصی را فقط به فرستنده نشان دهید. سپس کد پاسخ روی دستگاه او را اسکن کنید.',
  reply: 'گیرنده باید این کد را با همان دستگاه اسکن کند. این صفحه دریافت فهرست را تأیید نمی‌کند.',
  preview:
    'فرستنده این اطلاعات را ارائه کرده است. پذیرش فقط برای مشاهده است و تغییری در سبد خرید یا سفارش نمی‌دهد.',
  receipt: 'این فهرست موقت است و با بستن صفحه پاک می‌شود.',
};

/**
 * Only shows the time. The exchange is ended by the state's own timer and by its check before each
 * step, so a late tick here has no effect on it.
 */
function Countdown({ clock, deadline }: { clock: Clock; deadline: number }) {
  const [now, setNow] = useState(() => clock.now());
  useEffect(() => {
    // Reads the clock again instead of counting down, so delayed ticks don't add up to a wrong
    // time.
    const timer = clock.every(1000, () => setNow(clock.now()));
    return () => timer.cancel();
  }, [clock]);
  // Whole seconds, rounded down: 149,400 ms left gives 149, and 900 ms gives 0. A tick after the
  // deadline would give a negative number, which the maximum holds at 0.
  const seconds = Math.max(0, Math.trunc((deadline - now) / 1000));
  return <p className={styles.countdown}>پایان تبادل تا {seconds} ثانیهٔ دیگر</p>;
}

function ChoiceNotes({ state }: { state: ExchangeViewState }) {
  // The defaults cover a view without a source. In practice there is one, since only a state with
  // a source begins at choose and no step leads back to it.
  const { lines = [], unavailable = 0 } = state.view.source ?? {};
  return (
    <>
      {lines.length === 0 && (
        <p className={styles.text}>
          ردیف قابل انتقالی پیدا نشد. برای کالاهای چندمدلی ابتدا مدل را انتخاب کنید.
        </p>
      )}
      {unavailable > 0 && (
        <p className={styles.text}>
          ردیف‌های فاقد مدل مشخص، نامعتبر یا تکراری قابل انتخاب نیستند ({unavailable} ردیف).
        </p>
      )}
      {lines.length > 0 && (
        <p className={styles.text} role="status">
          {state.selected.size} ردیف از ۲۰ ردیف انتخاب شده است.
        </p>
      )}
    </>
  );
}

/**
 * The product is also what a tick is stored under, so an id must occur only once in a list. Two
 * lines with the same id would share both key and tick.
 */
function idOf({ productId }: ExchangeLine): number {
  return productId;
}

function Line({ line, state }: { line: ExchangeLine; state: ExchangeViewState }) {
  ZvCodeFont.registerLicense();
  const { productId, sku, quantity } = line;
  // Shared by both kinds of tile. The code is isolated from left to right, because the Persian
  // text around it would otherwise reorder its signs; a line without a code can still be told by
  // its product id.
  const texts = {
    title:
      sku === '' ? (
        'بدون کد کالا'
      ) : (
        <bdi dir="ltr" className={styles.code}>
          {sku}
        </bdi>
      ),
    subtitle: (
      <span className={styles.facts}>
        <span>شناسهٔ کالا {productId}</span>
        <span>تعداد {quantity}</span>
      </span>
    ),
  };
  // Ticks exist only while choosing. At the limit, mayToggle blocks the unticked lines but leaves
  // the ticked ones open, so one can be exchanged for another; while a scan runs it blocks them
  // all.
  return (
    <Card>
      {state.stage === 'choose' ? (
        <CheckboxTile
          {...texts}
          checked={state.selected.has(productId)}
          disabled={!state.mayToggle(line)}
          onChange={() => state.toggle(line)}
        />
      ) : (
        <ListTile {...texts} />
      )}
    </Card>
  );
}

function MainButton({ state }: { state: ExchangeViewState }) {
  const { stage, busy, view, selected, tooLarge, qr } = state;
  // The promise can be dropped because the state's _run catches what an action throws and turns it
  // into the failed stage.
  const button = (icon: IconName, label: ReactNode, mayPress: boolean, press: () => unknown) => (
    <Button
      wide
      icon={icon}
      decisive={stage === 'review'}
      busy={busy}
      disabled={!mayPress}
      onClick={() => void press()}
    >
      {label}
    </Button>
  );
  switch (stage) {
    case 'choose':
      if (view.source?.lines.length === 0) return null;
      // scanPeer takes the ticked lines as they are, so both conditions have to hold before the
      // press. A few lines can already be too large, as the size depends on the length of the
      // payload and not on their number.
      return button('qr_code_scanner', 'اسکن کد گیرنده', selected.size > 0 && !tooLarge, () =>
        state.scanPeer(),
      );
    case 'review':
      return button('qr_code_2', 'تأیید و نمایش کد ارسال', true, () => state.approve());
    case 'pairing':
      // Until the pairing code is on the screen, the sender has nothing to answer.
      return button('qr_code_scanner', 'اسکن کد پاسخ', qr !== undefined, () => state.scanReply());
    case 'preview':
      return button('check', 'پذیرش فهرست', true, () => state.accept());
    // After reply, receipt and failed there is no next step, which leaves only the button that
    // closes the page.
    default:
      return null;
  }
}
