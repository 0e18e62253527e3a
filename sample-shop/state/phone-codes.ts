/*
 * Sends six-digit login codes by text message and checks what the shopper types back. `request`
 * files each code under the client's request id, while `check` finds it by the separate challenge
 * id that `request` answered with. Both refuse a code that `_isSpent` reports as too old or too
 * often mistyped. Changes to a code reach the records through `_write`, so the resend time and the
 * count of wrong tries are kept there between calls.
 */
import { randomBytes, randomInt } from 'node:crypto';
import type { Clock } from '../../app/base/clock.ts';
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { BadRequest } from '../http/shop-request.ts';
import { PassingRecords } from './passing-records.ts';
import type { ShopDatabase } from './shop-database.ts';
import type { Switches } from './switches.ts';
import type { TextMessages } from './text-messages.ts';

/** One code that was sent to a phone. */
export interface PhoneCode {
  readonly id: string;
  readonly requestId: string;
  readonly phone: string;
  readonly code: string;
  readonly readable: boolean;
  readonly expiresAt: number;
  resendAt: number;
  wrongCodes: number;
}

interface Surroundings {
  readonly clock: Clock;
  readonly database: ShopDatabase;
  readonly textMessages: TextMessages;
  readonly switches: Switches;
}

/**
 * Counted from the first sending: a resend moves `resendAt` but leaves `expiresAt` alone.
 */
const life = 300_000;
const resendAfterMs = 60_000;
const mostWrongCodes = 5;

/** One-time codes by text message. Requests are idempotent: the same request id gets the same code. */
export class PhoneCodes {
  private readonly _shop: Surroundings;
  private readonly _codes: PassingRecords<PhoneCode>;

  constructor(shop: Surroundings) {
    this._shop = shop;
    this._codes = new PassingRecords(shop.database, shop.clock, 'phone-codes');
  }

  /** Sends a code, the same one for a request that comes again; gives what the shopper's phone learns of it. */
  request({ phone, request_id: id, resend, sms_format: format }: JsonObject): JsonObject {
    const { clock, switches } = this._shop;
    if (typeof phone !== 'string' || !/^\+989[0-9]{9}$/.test(phone)) {
      throw new BadRequest(422, 'invalid_phone', 'شماره همراه درست نیست.');
    }
    if (!isUuid(id)) throw new BadRequest(400, 'invalid_request_id');
    const readable = format === 'android_hash';
    // Refused before any record exists, so the client can repeat the same request id with another
    // format.
    if (readable && switches.take('android_sms_unavailable')) {
      const sentence = 'کد با پیامک ساده فرستاده می‌شود. دوباره تلاش کنید.';
      throw new BadRequest(409, 'android_sms_unavailable', sentence);
    }
    const now = clock.now();
    let code = this._codes.get(id);
    if (code && code.phone !== phone) throw new BadRequest(409, 'request_id_reused');
    // A resend for an unknown id is refused too, since there is no code left to send again. After
    // the refusal the id is free: the same request without `resend` makes a new code.
    if (code ? this._isSpent(code) : resend === true) {
      this._codes.delete(id);
      throw new BadRequest(410, 'challenge_expired', 'زمان اعتبار کد تمام شد. کد تازه‌ای درخواست کنید.');
    }
    if (!code) {
      // Padding keeps six digits: a draw of 42 becomes 000042. `resendAt` is only a placeholder
      // until `_send` sets it.
      code = {
        id: randomBytes(16).toString('hex'),
        requestId: id,
        phone,
        code: String(randomInt(1_000_000)).padStart(6, '0'),
        readable,
        expiresAt: now + life,
        resendAt: 0,
        wrongCodes: 0,
      };
      this._send(code);
    } else if (resend === true && now >= code.resendAt) {
      // Asked again sooner, its answer was lost: the message is on its way already.
      this._send(code);
    }
    // Seconds are rounded up, so a client that waits them out isn't early: 47.7 left gives 48.
    // Once the time has passed it still says 1.
    return {
      challenge_id: code.id,
      retry_after: Math.max(1, Math.ceil((code.resendAt - clock.now()) / 1000)),
      expires_at: instantText(code.expiresAt),
      delivery_status: 'sent',
    };
  }

  /** The code that was typed right. It stays good for its time, for a shopper whose answer was lost. */
  check({ challenge_id: id, code: typed }: JsonObject): PhoneCode {
    const code = this._codes.all.find((known) => known.id === id);
    if (!code || this._isSpent(code)) {
      throw new BadRequest(410, 'challenge_expired', 'این کد دیگر معتبر نیست. کد تازه‌ای بگیرید.');
    }
    if (typed === code.code) return code;
    // The fifth wrong try is still answered with `invalid_code`, but it spends the code: from then
    // on even the right digits get `challenge_expired`.
    this._write({ ...code, wrongCodes: code.wrongCodes + 1 });
    throw new BadRequest(422, 'invalid_code', 'کد درست نیست. پیامک را دوباره ببینید.');
  }

  private _write(code: PhoneCode): void {
    this._codes.set(code.requestId, code);
  }

  private _isSpent({ expiresAt, wrongCodes }: PhoneCode): boolean {
    return expiresAt <= this._shop.clock.now() || wrongCodes >= mostWrongCodes;
  }

  /**
   * The message goes first. If sending throws, neither `resendAt` nor the record has changed, and
   * the client may try again at once.
   */
  private _send(sent: PhoneCode): void {
    const { phone, code, readable } = sent;
    const text = `کد ورود شما به فروشگاه زلورا: ${code}`;
    this._shop.textMessages.send({ phone, code, readable, text });
    sent.resendAt = this._shop.clock.now() + resendAfterMs;
    this._write(sent);
  }
}
