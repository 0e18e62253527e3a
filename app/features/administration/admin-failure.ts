import { AuthFailure } from '../../data/session/auth-failure.ts';

const messages = {
  400: 'اطلاعات واردشده معتبر نیست.',
  401: 'دسترسی مدیریت را دوباره بررسی کنید.',
  403: 'دسترسی مدیریت را دوباره بررسی کنید.',
  409: 'اطلاعات تغییر کرده است. دوباره بخوانید و تأیید کنید.',
  423: 'ابتدا نتیجهٔ درخواست قبلی را بررسی کنید.',
  502: 'پاسخ معتبر فروشگاه دریافت نشد.',
  503: 'نتیجه مشخص نیست. وضعیت را دوباره بررسی کنید.',
} as const;

/**
 * How administering fails: 400 for what was typed, 401 and 403 for a right that is gone, 409 when somebody else was
 * faster, 423 while an earlier request is open, 502 for an answer that proves nothing, 503 when the outcome is unknown.
 */
export function adminFailure(status: keyof typeof messages): AuthFailure {
  return new AuthFailure(status, messages[status]);
}

/** What the shop names the wish for a fresh proof of identity. */
export const reauthenticationCode = 'reauthentication_required';

/** What a failed request to the shop means to who administers. */
export function adminFailureOf(error: unknown, { mayReauthenticate = false } = {}): AuthFailure {
  if (!(error instanceof AuthFailure)) return adminFailure(503);
  const { status, body } = error;
  if (status === 403 && body.code === reauthenticationCode && mayReauthenticate) {
    const message = 'برای ثبت تغییر، هویت خود را دوباره تأیید کنید.';
    return new AuthFailure(403, message, { code: reauthenticationCode });
  }
  if (status === 409 || status === 412) return adminFailure(409);
  if (status === 400 || status === 422) return adminFailure(400);
  return adminFailure(status === 401 || status === 403 || status === 502 ? status : 503);
}
