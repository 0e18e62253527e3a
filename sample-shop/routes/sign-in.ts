import { randomBytes, randomInt } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';
import { registrationRoutes } from './registration.ts';

interface Challenge {
  readonly id: string;
  readonly phone: string;
  readonly code: string;
  readonly readable: boolean;
  readonly expiresAt: number;
  resendAt: number;
  wrongCodes: number;
}

const life = 300_000;
const resendAfterMs = 60_000;
const mostWrongCodes = 5;
const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/** Signing in with a phone and the code that it receives. */
export function signInRoutes(shop: Shop): void {
  const { clock, accounts, textMessages, switches, router } = shop;
  /** By request id. They end with the process: codes live for minutes. */
  const challenges = new Map<string, Challenge>();
  const offerAccount = registrationRoutes(shop);
  switches.declare({
    android_sms_unavailable: 'The shop cannot write messages that the phone reads by itself',
  });
  shop.offer(() => ({
    capabilities: { native_auth: true, customer_profile: true, android_sms_retriever: true },
  }));

  const isSpent = ({ expiresAt, wrongCodes }: Challenge) =>
    expiresAt <= clock.now() || wrongCodes >= mostWrongCodes;
  const send = (challenge: Challenge) => {
    const { phone, code, readable } = challenge;
    textMessages.send({ phone, code, readable, text: `کد ورود شما به فروشگاه زلورا: ${code}` });
    challenge.resendAt = clock.now() + resendAfterMs;
  };

  router.api('POST', '/auth/otp/request', async (request) => {
    const { phone, request_id: id, resend, sms_format: format } = await request.json();
    if (typeof phone !== 'string' || !/^\+989[0-9]{9}$/.test(phone)) {
      return audited(refusal(422, 'invalid_phone', 'شماره همراه درست نیست.'));
    }
    if (typeof id !== 'string' || !uuid.test(id)) return audited(refusal(400, 'invalid_request_id'));
    const readable = format === 'android_hash';
    if (readable && switches.take('android_sms_unavailable')) {
      return audited(
        refusal(409, 'android_sms_unavailable', 'کد با پیامک ساده فرستاده می‌شود. دوباره تلاش کنید.'),
      );
    }
    const now = clock.now();
    let challenge = challenges.get(id);
    if (challenge && challenge.phone !== phone) return audited(refusal(409, 'request_id_reused'));
    if (challenge ? isSpent(challenge) : resend === true) {
      challenges.delete(id);
      return audited(refusal(410, 'challenge_expired', 'زمان اعتبار کد تمام شد. کد تازه‌ای درخواست کنید.'));
    }
    if (!challenge) {
      const code = String(randomInt(1_000_000)).padStart(6, '0');
      const name = randomBytes(16).toString('hex');
      challenge = { id: name, phone, code, readable, expiresAt: now + life, resendAt: 0, wrongCodes: 0 };
      challenges.set(id, challenge);
      send(challenge);
    } else if (resend === true && now >= challenge.resendAt) {
      // Asked again sooner, its answer was lost: the message is on its way already.
      send(challenge);
    }
    return audited(
      jsonAnswer({
        challenge_id: challenge.id,
        retry_after: Math.max(1, Math.ceil((challenge.resendAt - now) / 1000)),
        expires_at: instantText(challenge.expiresAt),
        delivery_status: 'sent',
      }),
    );
  });

  router.api('POST', '/auth/otp/verify', async (request) => {
    const { challenge_id: id, code, device_name: device } = await request.json();
    const challenge = [...challenges.values()].find((known) => known.id === id);
    if (!challenge || isSpent(challenge)) {
      return audited(refusal(410, 'challenge_expired', 'این کد دیگر معتبر نیست. کد تازه‌ای بگیرید.'));
    }
    if (code !== challenge.code) {
      challenge.wrongCodes++;
      return audited(refusal(422, 'invalid_code', 'کد درست نیست. پیامک را دوباره ببینید.'));
    }
    const accountId = accounts.byPhone(challenge.phone);
    const deviceName = typeof device === 'string' ? device.slice(0, 100) : '';
    // The code stays good for its time, so that a shopper whose answer was lost can try again.
    return audited(
      jsonAnswer(
        accountId === undefined ? offerAccount(challenge.phone) : accounts.signIn(accountId, deviceName),
      ),
    );
  });
}

/** Every answer of a sign-in step has a reference of its own, for the records of both sides. */
function audited(answer: Answer): Answer {
  const reference = {
    'x-zelvora-auth-request': randomBytes(12).toString('hex'),
    'cache-control': 'no-store',
  };
  return { ...answer, headers: { ...answer.headers, ...reference } };
}
