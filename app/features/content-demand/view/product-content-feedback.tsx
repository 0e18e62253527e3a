/*
 * Draws the card on which a shopper asks for missing content and sees what became of the request.
 * The component holds no request state: status, count and callbacks come in as props, and a press
 * only calls one of the callbacks. From the props it first decides whether to appear as an open
 * offer, as the follow-up of an earlier request, or not at all. The status then picks words, icon
 * and button from one table, which a given message or an offer to ask again can override.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import type { ZvContentFeedbackStatus } from '../content-demand-snapshot.ts';
import styles from './product-content-feedback.module.css';

export interface ProductContentFeedbackProps {
  /** The shop can be asked now for what is missing. */
  readonly requestable: boolean;
  /** There is an earlier request, under way or answered. */
  readonly tracked: boolean;
  /** The names of what is missing. */
  readonly subjects: readonly string[];
  readonly status: ZvContentFeedbackStatus;
  /** How many have asked; nothing while nobody knows. */
  readonly requestCount: number | undefined;
  /** Says so even then. */
  readonly countShown: boolean;
  /** Takes the place of the status's own words. */
  readonly message: string | undefined;
  /**
   * Used while the status is idle; undefined leaves the button in sight but disabled.
   */
  readonly onRequest: (() => void) | undefined;
  /**
   * Used for offline, uncertain and error alike.
   */
  readonly onRetry: (() => void) | undefined;
  /**
   * Its presence is what offers a second request, and then only after admitted or error, with
   * something still to ask for.
   */
  readonly onRequestAgain: (() => void) | undefined;
}

interface Look {
  readonly text: string;
  readonly button: string;
  readonly icon: IconName;
}

/**
 * Keyed by the status type, so a status added there fails to compile until it has a look here. The
 * empty texts are never drawn: idle shows no status line, and admitted has either no button or the
 * one that asks again.
 */
const looks: Readonly<Record<ZvContentFeedbackStatus, Look>> = {
  idle: { text: '', button: 'درخواست تکمیل اطلاعات', icon: 'checklist' },
  sending: { text: 'در حال ارسال درخواست شما…', button: 'در حال ارسال درخواست', icon: 'hourglass_top' },
  offline: {
    text: 'اتصال برقرار نیست؛ درخواست شما هنوز ثبت نشده است.',
    button: 'تلاش دوباره',
    icon: 'cloud_off',
  },
  pending: {
    text: 'درخواست شما در انتظار ارسال است و هنوز ثبت نشده است.',
    button: 'در انتظار ارسال درخواست',
    icon: 'schedule',
  },
  uncertain: {
    text: 'هنوز مشخص نیست درخواست ثبت شده است یا نه؛ وضعیت آن را بررسی کنید.',
    button: 'بررسی وضعیت درخواست',
    icon: 'help',
  },
  admitted: { text: 'درخواست شما ثبت شد.', button: '', icon: 'check_circle' },
  error: { text: 'درخواست ثبت نشد؛ برای تلاش دوباره آماده‌ایم.', button: 'تلاش دوباره', icon: 'error' },
};

/** Says what a product's page lacks, lets the shopper ask the shop for it, and follows the request. */
export function ZvProductContentFeedback(props: ProductContentFeedbackProps) {
  const { requestable, tracked, status, requestCount, countShown, onRequestAgain } = props;
  // Trimming comes before the Set, so " عکس" and "عکس " count as one subject; blank names are
  // dropped last. The first spelling's place decides the order.
  const subjects = [...new Set(props.subjects.map((subject) => subject.trim()))].filter(Boolean);
  const isActive = requestable && subjects.length > 0;
  // An earlier request keeps the card alive when nothing can be asked for now, for example
  // requestable false with status error. An idle one has nothing to report, so the card goes away.
  const isFollowUp = !isActive && tracked && status !== 'idle';
  if (!isActive && !isFollowUp) return null;
  // After an error this takes the place of the retry button. A follow-up never gets it, because
  // isActive is false there.
  const offersAgain =
    isActive && tracked && onRequestAgain !== undefined && (status === 'admitted' || status === 'error');
  // The aria-live element is drawn even while idle and empty: screen readers announce changes
  // inside a region they already know, and may miss one that is inserted with its text. Only the
  // paragraph within it comes and goes.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of a page, without a form around it
    <div
      role="group"
      className={styles.card}
      data-status={status}
      data-key="product-content-feedback-surface"
    >
      <div className={styles.head}>
        <Badge status={status} />
        <div className={styles.texts}>
          <p className={styles.title}>{titleOf(status, isFollowUp)}</p>
          {subjects.length > 0 && (
            <p className={styles.subjects} data-key="product-content-feedback-subjects">
              {isFollowUp && 'موضوع درخواست قبلی: '}
              {subjects.join('، ')}
            </p>
          )}
        </div>
      </div>
      <div className={styles.news} aria-live="polite">
        {status !== 'idle' && (
          <p className={styles.status} data-key="product-content-feedback-status">
            {statusMessage(props)}
          </p>
        )}
      </div>
      {(countShown || requestCount !== undefined) && <RequestCount count={requestCount} />}
      {offersAgain ? (
        <Action
          name="again"
          label={status === 'admitted' ? 'درخواست دوباره' : 'درخواست تازه'}
          onPressed={onRequestAgain}
        />
      ) : (
        status !== 'admitted' && (
          <Action name="action" label={looks[status].button} onPressed={actionOf(props)} />
        )
      )}
    </div>
  );
}

function titleOf(status: ZvContentFeedbackStatus, isFollowUp: boolean): string {
  // Checked before the status, so a follow-up keeps this title even when the request was admitted.
  if (isFollowUp) return 'پیگیری درخواست قبلی';
  return status === 'admitted' ? 'درخواست تکمیل اطلاعات' : 'موارد نیازمند تکمیل';
}

function statusMessage({ status, message }: ProductContentFeedbackProps): string {
  const given = message?.trim() ?? '';
  // A message of blanks counts as none. Once admitted, a given message is ignored, so a leftover
  // "try later" can't contradict the success.
  return status !== 'admitted' && given !== '' ? given : looks[status].text;
}

function actionOf({ status, onRequest, onRetry }: ProductContentFeedbackProps): (() => void) | undefined {
  switch (status) {
    case 'idle':
      return onRequest;
    case 'offline':
    case 'uncertain':
    case 'error':
      return onRetry;
    // Covers sending and pending, where a second press must not start another request; without an
    // action the button is disabled.
    default:
      return undefined;
  }
}

function Badge({ status }: { status: ZvContentFeedbackStatus }) {
  // With reduced motion the sending status shows its still hourglass icon in place of the spinner.
  const isStill = useDeviceSettings((settings) => settings.reducedMotion);
  return (
    <span className={styles.badge} aria-hidden="true">
      {status === 'sending' && !isStill ? (
        <ZvSpinner size={20} />
      ) : (
        <Icon name={looks[status].icon} size={22} />
      )}
    </span>
  );
}

function RequestCount({ count }: { count: number | undefined }) {
  return (
    <p className={styles.count} data-key="product-content-feedback-unique-count">
      {count === undefined ? (
        <>
          <span aria-hidden="true">— درخواست</span>
          <span className={styles.unseen}>تعداد درخواست‌ها مشخص نیست</span>
        </>
      ) : (
        `${persianDecimal(count)} درخواست`
      )}
    </p>
  );
}

/** A button without an action can't be pressed now. */
function Action({
  name,
  label,
  onPressed,
}: {
  /**
   * Ends the button's data-key, which tells the two uses apart: "action" and "again".
   */
  name: string;
  label: string;
  onPressed: (() => void) | undefined;
}) {
  return (
    <Button
      variant="primary"
      icon="playlist_add"
      className={styles.action}
      data-key={`product-content-feedback-${name}`}
      disabled={!onPressed}
      onClick={onPressed}
    >
      {label}
    </Button>
  );
}
