/*
 * Puts the state of the update screen into the Persian sentences the shopper reads, and into the
 * label, icon and effect of the main button. Nothing here acts by itself; only the function handed
 * out as `run` starts something, and only when it is called. Several conditions can hold at once,
 * so the order of the checks decides which sentence wins and is part of the behaviour. Wording
 * that belongs to one background phase comes from a single table, and the functions supply general
 * wording where that table is silent.
 */
import { persianDecimal } from '../../../base/persian-decimal.ts';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import type { BackgroundUpdatePhase } from '../background-update-status.ts';
import type { UpdateScreenState } from './update-screen-state.ts';

/**
 * A missing field sends the caller to its fallback through `??`. An empty string would not do
 * that: it would be shown as it is.
 */
interface PhaseTexts {
  readonly headline?: string;
  readonly description?: string;
  /** On the button that goes on. */
  readonly action?: string;
}

/** What is particular to a phase. Where it says nothing, the usual words do. */
const phases: Readonly<Record<BackgroundUpdatePhase, PhaseTexts>> = {
  idle: {},
  checking: { description: 'در حال مقایسهٔ نسخهٔ نصب‌شده با نسخهٔ عمومی…' },
  available: {},
  queued: {},
  downloading: {
    headline: 'نسخهٔ تازه در راه است',
    description: 'می‌توانید به کارتان ادامه دهید و پیشرفت دریافت را از اعلان Android ببینید.',
  },
  paused: {
    headline: 'دریافت متوقف شده است',
    description: 'بخش دریافت‌شده حفظ شده است. هر زمان آماده بودید، دریافت را ادامه دهید.',
    action: 'ادامهٔ دریافت',
  },
  cancelled: {
    headline: 'دریافت لغو شده است',
    description: 'فایل ناقص حذف شده است. دریافت دوباره فقط با انتخاب شما آغاز می‌شود.',
    action: 'دریافت از ابتدا',
  },
  awaitingNetwork: {
    headline: 'دریافت پس از اتصال ادامه دارد',
    description: 'بخش دریافت‌شده نگه داشته می‌شود و با اتصال مناسب ادامه پیدا می‌کند.',
  },
  awaitingMeteredConsent: {
    headline: 'دریافت با انتخاب شما',
    description:
      'این اتصال محدود است. دریافت فقط با تأیید شما آغاز می‌شود؛ یا منتظر اتصال بدون محدودیت بمانید.',
    action: 'دریافت با این اتصال',
  },
  awaitingSpace: {
    headline: 'کمی فضای بیشتر نیاز است',
    description: 'برای دریافت خودکار، فضای کافی آزاد کنید. پس از آماده‌شدن شرایط، دریافت ادامه پیدا می‌کند.',
  },
  verifying: { headline: 'یک بررسی پیش از نصب', description: 'پیش از نصب، سلامت و اعتبار فایل بررسی می‌شود.' },
  ready: {},
  error: { description: 'ارتباط با سرویس به‌روزرسانی را دوباره بررسی کنید.', action: 'تلاش دوباره' },
  unsupported: { description: 'این بخش برای به‌روزرسانی برنامهٔ Android است.' },
};

/**
 * A ready package outranks everything, then a download made on this page, and only then does the
 * background phase count. The phase table is read in the last line alone, so its headlines need a
 * candidate: `downloading` with one gives the table's headline, while without one the idle
 * headlines answer.
 */
export function updateHeadline(state: Readonly<UpdateScreenState>): string {
  const { candidate, checking, controller } = state;
  const { phase } = state.status;
  if (state.ready) return 'نسخهٔ تازه آمادهٔ نصب است';
  if (state.manualActive) return 'دریافت به‌روزرسانی';
  if (phase === 'unsupported') return 'به‌روزرسانی Android';
  // Must stay before the error check: a device that waits for a network may carry an error code
  // too, and is then told to connect rather than that the check failed.
  if (!candidate && phase === 'awaitingNetwork') return 'برای بررسی به شبکه متصل شوید';
  // Only without a candidate does a failure take the headline. With one, the `error` phase has no
  // headline in the table and the general sentence about a new version stands.
  if (!candidate && (controller.errorCode !== undefined || phase === 'error')) return 'بررسی نسخه کامل نشد';
  if (checking || phase === 'checking') return 'بررسی نسخهٔ تازه';
  return candidate ? (phases[phase].headline ?? 'تجربه‌ای تازه در انتظار شماست') : idleHeadline(state);
}

/**
 * Reached without a candidate and with no check going on. `compared` is asked after `ahead` and
 * `equal`, so at that point it can only mean that the public version is newer.
 */
function idleHeadline(state: Readonly<UpdateScreenState>): string {
  if (state.ahead) return 'نسخهٔ شما از نسخهٔ عمومی جدیدتر است';
  if (state.equal) return 'برنامه به‌روز است';
  if (state.compared) return 'نسخهٔ جدیدتری منتشر شده است';
  // Before the first check there is nothing to report, so a neutral title is shown. Once a check
  // has left a trace, the last line admits that the public version is unknown.
  if (!state.checkedIdle && state.status.checkedAt === undefined) return 'به‌روزرسانی برنامه';
  return 'نسخهٔ عمومی مشخص نیست';
}

/**
 * Follows the same precedence as the headline for a ready package and a manual download, so that
 * the two agree. The other phases mostly get their sentence from the table.
 */
export function updateDescription(state: Readonly<UpdateScreenState>): string {
  const { phase } = state.status;
  if (state.ready) {
    return state.required
      ? 'برای ادامه، این نسخه را نصب کنید. فایل آماده است؛ فقط تأیید نصب در Android باقی مانده است.'
      : 'فایل روی دستگاه آماده است؛ نصب با تأیید شما در پنجرهٔ Android انجام می‌شود.';
  }
  if (state.manualActive)
    return 'این دریافت در همین صفحه انجام می‌شود. با توقف دریافت، بخش دریافت‌شده حفظ خواهد شد.';
  // The table holds no description for `idle`, so its cases are told apart here. An idle phase
  // with a candidate skips this block and gets the general sentence at the end.
  if (phase === 'idle' && !state.candidate) {
    if (state.ahead)
      return 'نسخهٔ نصب‌شده حفظ می‌شود. وقتی نسخهٔ جدیدتری منتشر شود، می‌توانید آن را از همین‌جا دریافت کنید.';
    if (state.equal) return 'نسخهٔ نصب‌شده با آخرین نسخهٔ عمومی یکسان است.';
    return state.compared
      ? 'هنوز فایل قابل نصب برای این دستگاه تأیید نشده است. دوباره بررسی کنید.'
      : 'برای مقایسهٔ نسخهٔ نصب‌شده با نسخهٔ عمومی، دوباره بررسی کنید.';
  }
  return phases[phase].description ?? 'پس از تکمیل دریافت و بررسی فایل، نصب با تأیید شما انجام می‌شود.';
}

export function connectionText({ status }: Readonly<UpdateScreenState>): string {
  if (!status.connected) return 'در انتظار اتصال';
  // Asked before `metered` is read, so that its value is not shown as a fact while it is unknown.
  if (!status.meteringKnown) return 'محدودیت مصرف نامشخص';
  return status.metered ? 'شبکهٔ محدود' : 'بدون محدودیت مصرف';
}

/** Why the download does or does not begin by itself. */
export function automaticDownloadText(state: Readonly<UpdateScreenState>): string {
  // The first obstacle that applies is the one named. A device that is short of space and offline
  // therefore reads about the space, and about the connection only once there is room.
  const { status, spaceShortfall } = state;
  if (state.ready) return 'فایل آمادهٔ نصب است.';
  if (!status.enabled) return 'دریافت خودکار خاموش است.';
  if (status.phase === 'cancelled') return 'دریافت این نسخه لغو شده است.';
  if (status.phase === 'paused' || state.manualActive) return 'دریافت در اختیار شماست.';
  if (status.phase === 'verifying') return 'فایل در حال بررسی است.';
  // Undefined means that the free space is not known; that case passes on to the last line. Zero
  // or less means there is room enough.
  if (spaceShortfall !== undefined && spaceShortfall > 0) {
    // Rounded up, so that freeing the amount named is enough: a lack of 1,572,864 bytes is 1.5
    // megabytes of 1024 squared and is shown as 2.
    const megabytes = persianDecimal(Math.ceil(spaceShortfall / 1024 ** 2));
    return state.candidate
      ? `فضای کافی نیست. دست‌کم ${megabytes} مگابایت دیگر آزاد کنید.`
      : 'فضای کافی نیست. برای دریافت خودکار، باید پس از دانلود ۱ گیگابایت خالی بماند.';
  }
  if (!status.connected) return 'در انتظار اتصال به اینترنت';
  if (!status.meteringKnown) return 'محدودیت مصرف اتصال هنوز مشخص نیست.';
  if (status.metered) return 'در انتظار اتصال بدون محدودیت مصرف';
  return spaceShortfall === undefined
    ? 'فضای آزاد دستگاه هنوز مشخص نیست.'
    : 'هنگام دریافت، ۱ گیگابایت فضای خالی روی دستگاه حفظ می‌شود.';
}

export interface PrimaryAction {
  readonly label: string;
  readonly icon: IconName;
  /** Nothing while the shopper has to do something else first. */
  readonly run: (() => Promise<void>) | undefined;
}

/**
 * Label, icon and effect come from three separate chains that ask for `ready` first and for the
 * candidate next. A new case needs the same place in each, or the button would say one thing and
 * do another.
 */
export function primaryAction(state: Readonly<UpdateScreenState>): PrimaryAction {
  const { ready, candidate, resumesManual, offersDelta } = state;
  const { phase } = state.status;
  const label = (): string => {
    // Being busy changes the label only; icon and effect stay as they were, and the bar at the
    // foot marks the button as busy itself.
    if (state.isBusy) return 'در حال آماده‌سازی…';
    if (ready) return 'نصب به‌روزرسانی';
    if (!candidate) return 'بررسی نسخهٔ تازه';
    if (resumesManual) return 'ادامهٔ دریافت';
    if (offersDelta) return 'دریافت به‌روزرسانی کم‌حجم';
    return phases[phase].action ?? 'دریافت نسخهٔ تازه';
  };
  const run = (): PrimaryAction['run'] => {
    if (ready) return () => state.install();
    if (!candidate) return () => state.check();
    // No effect makes the bar at the foot disable the button. This stands before the manual paths,
    // so they are closed too while space is lacking.
    if (phase === 'awaitingSpace') return undefined;
    // Resuming and the small package share one path, though their labels differ; every other
    // candidate goes through `download`.
    return resumesManual || offersDelta ? () => state.prepareManually() : () => state.download();
  };
  const icon = ready
    ? 'mobile_arrow_down'
    : !candidate
      ? 'refresh'
      : phase === 'paused'
        ? 'play_arrow'
        : 'download';
  return { label: label(), icon, run: run() };
}

/** What the bottom of the screen says while a package comes. */
export function transferNotice({ manualActive, status }: Readonly<UpdateScreenState>): string {
  // Asked first because a manual download depends on this page staying open, whatever phase the
  // background reports.
  if (manualActive) return 'برای ادامهٔ دریافت، این صفحه را باز نگه دارید.';
  if (status.phase === 'verifying') return 'فایل دریافت‌شده در حال بررسی است.';
  return status.phase === 'queued' ? 'دریافت در صف است.' : 'دریافت در پس‌زمینه ادامه دارد.';
}
