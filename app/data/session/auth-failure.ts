import type { JsonObject } from '../../base/json.ts';

/**
 * An account request was refused, by the shop or by the application itself. The message is for the
 * shopper; a reason for programs, when there is one, stands in `body` under "code".
 */
export class AuthFailure extends Error {
  override readonly name = 'AuthFailure';
  readonly status: number;
  readonly body: JsonObject;

  constructor(status: number, message: string, body: JsonObject = {}) {
    super(message);
    this.status = status;
    this.body = body;
  }
}

export const publicBrowsingMessage = 'فعلاً فروشگاه را مرور کنید؛ ورود و خرید در این محیط هنوز فعال نیست.';

export function publicBrowsingOnly(): AuthFailure {
  return new AuthFailure(403, publicBrowsingMessage, { code: 'public_browsing_only' });
}

/** For an answer whose session has ended or been replaced since the request. */
export function formerSession(): AuthFailure {
  return new AuthFailure(401, 'درخواست به نشست قبلی تعلق دارد.');
}

export function unreadableAnswer(): AuthFailure {
  return new AuthFailure(502, 'پاسخ سرویس معتبر نیست.');
}
