import { type ReactNode, useEffect, useState } from 'react';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { CheckboxTile } from '../../../toolkit/controls/list-tile.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { RequestNotice } from '../../requests/view/request-notice.tsx';
import { keepsConsent } from '../merge-consent.ts';
import type { MergePhase, MergeReviewModel } from '../merge-review-model.ts';
import styles from './identity-merge-page.module.css';
import { MergeOperation } from './merge-operation.tsx';
import { MergeOutlook } from './merge-outlook.tsx';
import { MergeProofs } from './merge-proofs.tsx';

export interface IdentityMergePageProps {
  readonly model: MergeReviewModel;
  readonly onRefresh: () => void;
  readonly onVerifyGoogle: () => void;
  readonly onVerifyPhone: () => void;
  readonly onRecover: () => void;
  readonly onDone: () => void;
  readonly onConfirm: () => Promise<void>;
  readonly onRetry: () => void;
  readonly onRevise: () => void;
  readonly onSignIn: () => void;
  readonly onDiscardCheckout: () => void;
  readonly googleIcon?: ReactNode;
  /** Tells when the plan ends. */
  readonly clock?: Clock;
}

const titles: Readonly<Record<MergePhase, string>> = {
  loading: 'مرور اطلاعات ادغام',
  proofRequired: 'تأیید حساب‌های شما',
  review: 'مرور اطلاعات ادغام',
  blocked: 'اطلاعات نیاز به بررسی دارد',
  committing: 'در حال ادغام حساب‌ها',
  uncertain: 'بررسی نتیجه ادغام',
  completed: 'حساب‌ها یکپارچه شدند',
};

/** Tells what will become of both accounts, asks for the shopper's word, and stays until the outcome is known. */
export function IdentityMergePage(props: IdentityMergePageProps) {
  const { model } = props;
  const { phase } = model;
  const consent = useConsent(props);
  const hasLargeText = useScaledText(14) > 21;
  const confirm = (
    <div data-key="merge-confirm">
      <Button wide decisive disabled={!consent.canConfirm} onClick={() => void consent.confirm()}>
        تأیید ادغام
      </Button>
    </div>
  );
  return (
    <div className={styles.page}>
      <AppBar title="ادغام حساب‌ها" />
      <div className={styles.scroller} data-key="identity-merge-review">
        <ZvReadableColumn>
          <div className={styles.content}>
            <Header phase={phase} />
            {phase === 'loading' && <Waiting text="در حال بررسی حساب‌های شما…" />}
            {phase === 'completed' && <Completed onDone={props.onDone} />}
            {(phase === 'committing' || phase === 'uncertain') && <MergeOperation {...props} />}
            {(phase === 'proofRequired' || phase === 'review' || phase === 'blocked') && (
              <Review {...props} now={consent.now} />
            )}
            {phase === 'review' && (
              <div>
                <div className={styles.consent} data-key="merge-consent">
                  <CheckboxTile
                    title="ادغام حساب‌ها با حفظ حساب شماره همراه را تأیید می‌کنم."
                    checked={consent.given}
                    disabled={!consent.canChange}
                    onChange={consent.give}
                  />
                </div>
                <p className={styles.note}>
                  {zvSentence('پس از ادغام، ورود با Google و شماره همراه به همین حساب می‌رسد.')}
                </p>
              </div>
            )}
            {phase === 'review' && hasLargeText && confirm}
            {phase === 'blocked' && (
              <Button wide variant="tonal" icon="refresh" busy={model.busy} onClick={props.onRefresh}>
                بررسی دوباره
              </Button>
            )}
          </div>
        </ZvReadableColumn>
      </div>
      {phase === 'review' && !hasLargeText && (
        <div className={styles.foot}>
          <ZvReadableColumn>{confirm}</ZvReadableColumn>
        </div>
      )}
    </div>
  );
}

/** The shopper's word, which holds only for what she has read. */
function useConsent({ model, onConfirm, clock = systemClock }: IdentityMergePageProps) {
  const [shown, setShown] = useState(model);
  const [given, give] = useState(false);
  const [confirming, setConfirming] = useState(false);
  const [now, setNow] = useState(() => clock.now());
  if (shown !== model) {
    setShown(model);
    setNow(clock.now());
    const isKept = keepsConsent(shown, model);
    if (!isKept) give(false);
    if (!isKept || (model.phase === 'review' && shown.phase !== 'review')) setConfirming(false);
  }
  const isTicking = model.phase === 'review' && model.expiresAt !== undefined;
  useEffect(() => {
    if (!isTicking) return;
    const ticker = clock.every(1000, () => setNow(clock.now()));
    return () => ticker.cancel();
  }, [clock, isTicking]);

  const canChange = model.ready(now) && !confirming;
  const confirm = async () => {
    if (!given || confirming || !model.ready(clock.now())) return;
    setConfirming(true);
    try {
      await onConfirm();
    } finally {
      setConfirming(false);
    }
  };
  return { now, given, give, canChange, canConfirm: given && canChange, confirm };
}

function Header({ phase }: { phase: MergePhase }) {
  const isDone = phase === 'completed';
  return (
    <div className={styles.header}>
      <span className={styles.sign}>
        <Icon name={isDone ? 'check' : 'merge'} />
      </span>
      <div role="status">
        <h2 className={styles.title}>{titles[phase]}</h2>
        <p className={styles.subtitle}>
          {isDone
            ? 'از این پس یک حساب برای خرید و پیگیری دارید.'
            : 'ورودها و سوابق هر دو حساب را یکجا نگه دارید.'}
        </p>
      </div>
    </div>
  );
}

function Waiting({ text }: { text: string }) {
  return (
    <div className={styles.waiting}>
      <LinearProgress label={text} />
      <p className={styles.note}>{text}</p>
    </div>
  );
}

function Completed({ onDone }: { onDone: () => void }) {
  return (
    <>
      <RequestNotice text="ورود با Google و شماره همراه به حساب یکپارچه شما متصل است." />
      <Button wide onClick={onDone}>
        ادامه خرید
      </Button>
    </>
  );
}

function Review(props: IdentityMergePageProps & { now: number }) {
  const { model, now } = props;
  const { phase, message, conflicts, blockers, sourceCounts, targetCounts } = model;
  const isProven = model.googleProven && model.phoneProven;
  const isOver = model.expired(now);
  return (
    <>
      <MergeProofs {...props} />
      {message && <RequestNotice text={message} />}
      {model.canDiscardCheckout && <AbandonedCheckout onDiscard={props.onDiscardCheckout} />}
      {phase === 'proofRequired' && (
        <p className={styles.note}>هر تأیید را جداگانه انجام دهید. حساب فعلی تا پایان ادغام باز می‌ماند.</p>
      )}
      {isProven && sourceCounts && targetCounts && <MergeOutlook model={model} />}
      {conflicts.length > 0 && (
        <>
          <h3 className={styles.heading}>موارد نیازمند بررسی</h3>
          <Notices texts={conflicts} />
        </>
      )}
      <Notices texts={blockers} />
      {phase === 'review' && (isOver || conflicts.length + blockers.length > 0) && (
        <>
          {isOver && <RequestNotice text="برای ادامه، وضعیت حساب‌ها را دوباره بررسی کنید." />}
          <Button wide variant="tonal" icon="refresh" onClick={props.onRefresh}>
            بررسی دوباره
          </Button>
        </>
      )}
    </>
  );
}

function Notices({ texts }: { texts: readonly string[] }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: two may say the same
  return texts.map((text, place) => <RequestNotice key={place} text={text} />);
}

/** Nothing has been ordered, so nothing but the typed address is lost. */
function AbandonedCheckout({ onDiscard }: { onDiscard: () => void }) {
  return (
    <div className={styles.waiting}>
      <p className={styles.note}>
        سفارشی ثبت نشده است. با کنار گذاشتن این پیش‌نویس، کالاها در سبد خرید می‌مانند.
      </p>
      <Button wide variant="outlined" onClick={onDiscard}>
        کنار گذاشتن پیش‌نویس خرید
      </Button>
    </div>
  );
}
