import type { BackgroundUpdateController } from '../background-update-controller.ts';
import type { UpdateCandidate } from '../background-update-status.ts';
import { updateErrorText } from './update-error-text.ts';
import { updateSizeText } from './update-figures.ts';
import type { UpdateNotices } from './update-notices.ts';

export interface ConnectionQuestion {
  readonly text: string;
  /** Size of the whole package. */
  readonly size: string;
}

interface Screen {
  readonly controller: Readonly<BackgroundUpdateController>;
  readonly candidate: UpdateCandidate | undefined;
  readonly isMounted: boolean;
}

interface Confirmation {
  /** The shopper accepts what the present connection costs. */
  readonly meteredConsent: boolean;
  readonly sha256: string;
}

interface ConnectionChoice {
  readonly notices: UpdateNotices;
  /** Nothing when the question was merely left. */
  readonly ask: (question: ConnectionQuestion) => Promise<boolean | undefined>;
  /** The download may go on over any connection, whatever the present one costs. */
  readonly allNetworks?: boolean;
  readonly isWanted?: () => boolean;
}

/** Asks before a download over a metered connection; nothing when it is not to begin. */
export async function confirmConnection(
  screen: Screen,
  { sha256, bytes }: UpdateCandidate,
  { notices, ask, allNetworks = false, isWanted = () => true }: ConnectionChoice,
): Promise<Confirmation | undefined> {
  const { controller } = screen;
  const isSame = () => {
    if (screen.candidate?.sha256 === sha256) return true;
    notices.fail(updateErrorText('candidate_changed'));
    return false;
  };
  await controller.refresh();
  const { status, errorCode } = controller;
  if (!screen.isMounted || !isWanted()) return undefined;
  if ((errorCode !== undefined && errorCode !== status.errorCode) || !isSame()) return undefined;
  const { meteringKnown, metered, phase } = status;
  if (!allNetworks && meteringKnown && !metered && phase !== 'awaitingMeteredConsent')
    return { meteredConsent: false, sha256 };
  const text = allNetworks
    ? 'با تأیید شما، دریافت می‌تواند روی هر اتصال ادامه پیدا کند. اگر فایل کم‌حجم قابل استفاده نباشد، فایل کامل دریافت می‌شود.'
    : meteringKnown
      ? 'این اتصال محدود است. دریافت خودکار متوقف می‌ماند؛ ادامه فقط برای همین نسخه به تأیید شما نیاز دارد.'
      : 'محدودیت مصرف این اتصال مشخص نیست. دریافت خودکار متوقف می‌ماند؛ ادامه فقط برای همین نسخه به تأیید شما نیاز دارد.';
  const isAccepted = await ask({ text, size: updateSizeText(bytes) });
  return isAccepted === true && screen.isMounted && isSame() ? { meteredConsent: true, sha256 } : undefined;
}
