import { randomBytes } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

interface Grant {
  readonly phone: string;
  readonly expiresAt: number;
  /** The request that used it up, with its answer, for the same request sent again. */
  used?: { readonly requestId: string; readonly content: string; readonly answer: JsonObject };
}

const life = 1_800_000;

/**
 * Opening an account for a verified phone. Phones that begin with 0919 are asked for no name.
 * Gives what the shop answers to a phone without an account.
 */
export function registrationRoutes(shop: Shop): (phone: string) => JsonObject {
  const { clock, accounts, router } = shop;
  const grants = new Map<string, Grant>();
  const asksForName = (phone: string) => !phone.startsWith('+98919');

  router.api('POST', '/auth/register', async (request) => {
    const body = await request.json();
    const { registration_token: token, request_id: requestId } = body;
    const grant = grants.get(String(token));
    if (!grant || grant.expiresAt <= clock.now()) {
      return refusal(410, 'registration_expired', 'مهلت تأیید شماره تمام شده است. دوباره کد ورود بگیرید.');
    }
    const content = JSON.stringify(body);
    if (grant.used) {
      const isSame = grant.used.requestId === requestId && grant.used.content === content;
      return isSame ? jsonAnswer(grant.used.answer) : refusal(409, 'registration_used');
    }
    if (typeof requestId !== 'string') return refusal(400, 'invalid_request_id');
    if (body.terms_accepted !== true) return refusal(422, 'terms_required', 'شرایط حساب را بپذیرید.');
    const { display_name: name, username, passwordless_consent: consent } = objectMap(body.identity);
    const isNamed =
      typeof name === 'string' && name.trim() !== '' && typeof username === 'string' && consent === true;
    if (asksForName(grant.phone) && (!isNamed || username === 'zelvora')) {
      return refusal(422, 'supplied_identity_invalid', 'این نام کاربری را نمی‌توان گرفت. نام دیگری بنویسید.');
    }
    const accountId = accounts.create(grant.phone, isNamed ? name.trim() : '');
    const answer = accounts.signIn(accountId, String(body.device_name ?? ''));
    grant.used = { requestId, content, answer };
    return jsonAnswer(answer);
  });

  return (phone) => {
    const token = randomBytes(32).toString('base64url');
    const expiresAt = clock.now() + life;
    grants.set(token, { phone, expiresAt });
    return {
      registered: false,
      registration_token: token,
      expires_at: instantText(expiresAt),
      registration_method: 'phone',
      terms: {
        text: '<p>با ساختن حساب، <b>قوانین خرید و بازگرداندن کالا</b> را می‌پذیرید.</p>',
        label: 'شرایط حساب را می‌پذیرم',
        required: true,
      },
      ...(asksForName(phone) && {
        identity_policy: {
          credential_policy: 'otp_only',
          passwordless_consent_required: true,
          fields: ['username', 'display_name'],
        },
      }),
    };
  };
}
