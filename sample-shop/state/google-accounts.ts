import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import type { Clock } from '../../app/base/clock.ts';
import { type JsonObject, parseObject } from '../../app/base/json.ts';
import { BadRequest } from '../http/shop-request.ts';
import { PassingRecords } from './passing-records.ts';
import type { ShopDatabase } from './shop-database.ts';

/** A Google account of a test person. */
export interface GooglePerson {
  readonly email: string;
  readonly name: string;
  /** What a sign-in with it shows. */
  readonly shows: string;
}

/** A Google account that waits for a phone. */
interface Continuation {
  readonly email: string;
  readonly expiresAt: number;
}

const proofLife = 600_000;
const continuationLife = 600_000;

/** Stand-in for Google's accounts: issues ID tokens for test persons, and verifies them. */
export class GoogleAccounts {
  readonly clientId = `sample-shop${buildSettings.googleClientIdSuffix}`;
  readonly persons: readonly GooglePerson[] = [
    { email: 'mina@mail.example', name: 'مینا کریمی', shows: 'account with phone: signed in at once' },
    { email: 'nima@mail.example', name: 'نیما صادقی', shows: 'account without phone: can link one' },
    { email: 'leila@mail.example', name: 'لیلا رستمی', shows: 'account whose phone is under review' },
    {
      email: 'sara@mail.example',
      name: 'سارا احمدی',
      shows: 'account that does not know Google yet: phone first',
    },
    { email: 'kian@mail.example', name: 'کیان نوری', shows: 'no account: phone first, then registration' },
  ];
  private readonly _clock: Clock;
  private readonly _secret = randomBytes(32);
  private readonly _continuations: PassingRecords<Continuation>;

  constructor(database: ShopDatabase, clock: Clock) {
    this._clock = clock;
    this._continuations = new PassingRecords(database, clock, 'google');
  }

  /** The proof (ID token) that a person holds the account; with a nonce when the shop had asked for a fresh one. */
  prove(email: string, audience: string, nonce?: string): string {
    const claims = { email, aud: audience, exp: this._clock.now() + proofLife, ...(nonce && { nonce }) };
    const content = Buffer.from(JSON.stringify(claims)).toString('base64url');
    return `${content}.${this._sign(content)}`;
  }

  /** Whose proof it is; refuses what was not given out here, for this shop and lately. */
  read(proof: unknown, nonce?: string): string {
    const [content = '', signature = ''] = typeof proof === 'string' ? proof.split('.') : [];
    const claims: JsonObject = isSame(signature, this._sign(content))
      ? parseObject(Buffer.from(content, 'base64url'))
      : {};
    const isGood =
      typeof claims.email === 'string' &&
      claims.aud === this.clientId &&
      Number(claims.exp) > this._clock.now() &&
      (nonce === undefined || claims.nonce === nonce);
    if (!isGood) throw new BadRequest(401, 'google_refused', 'حساب Google تأیید نشد. دوباره تلاش کنید.');
    return String(claims.email);
  }

  /** Remembers an account until its owner has verified a phone. */
  await(email: string): { readonly token: string; readonly expiresAt: number } {
    const token = randomBytes(32).toString('base64url');
    const expiresAt = this._clock.now() + continuationLife;
    this._continuations.set(token, { email, expiresAt });
    return { token, expiresAt };
  }

  /** Which account waits, when a phone step belongs to one. */
  awaited(token: unknown): string | undefined {
    if (token === undefined) return undefined;
    const continuation = this._continuations.get(String(token));
    if (continuation && continuation.expiresAt > this._clock.now()) return continuation.email;
    throw new BadRequest(
      410,
      'continuation_expired',
      'زمان اتصال Google تمام شد. دوباره با Google وارد شوید.',
    );
  }

  private _sign(content: string): string {
    return createHmac('sha256', this._secret).update(content).digest('base64url');
  }
}

function isSame(given: string, wanted: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(wanted)];
  return a.length === b.length && timingSafeEqual(a, b);
}
