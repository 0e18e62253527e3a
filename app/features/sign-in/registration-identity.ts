import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';

const usernameShape = /^[A-Za-z][A-Za-z0-9_.-]{2,59}$/;
/** `\s` covers \ufeff too. Named a second time, it would let a long name keep the phone busy for hours. */
const nothingVisible = /^(?:\s|\u200b|\u200c|\u200d)*$/;
/** Controls, the brackets of markup, and marks that would turn the text around a name. */
const unsafeInNames = /[\u0000-\u001f\u007f-\u009f<>\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/;

export const passwordlessConsentError = 'ورود بدون گذرواژه را تأیید کنید.';

/** How a new shopper wants to be called, as typed. Never written to a log. */
export class RegistrationIdentity {
  static readonly empty = new RegistrationIdentity('', '', false);
  readonly username: string;
  readonly displayName: string;
  /** The shopper knows that this account has no password. */
  readonly passwordlessConsent: boolean;

  constructor(username: string, displayName: string, passwordlessConsent: boolean) {
    this.username = username;
    this.displayName = displayName;
    this.passwordlessConsent = passwordlessConsent;
  }

  /** What is wrong with the account name, in Persian. */
  get usernameError(): string | undefined {
    const name = this.username.trim();
    if (name === '') return 'نام کاربری دلخواهتان را وارد کنید.';
    if (usernameShape.test(name)) return undefined;
    return '۳ تا ۶۰ نویسه؛ با حرف انگلیسی شروع شود. حروف انگلیسی، عدد و . _ - مجاز است.';
  }

  /** What is wrong with the name that others see, in Persian. */
  get displayNameError(): string | undefined {
    const name = this.displayName.trim();
    if (nothingVisible.test(name)) return 'نامی را که می‌خواهید نمایش داده شود وارد کنید.';
    if ([...name].length > 80) return 'نام نمایشی می‌تواند تا ۸۰ نویسه باشد.';
    return unsafeInNames.test(name) ? 'نام نمایشی را بدون برچسب یا نشانه‌های کنترلی وارد کنید.' : undefined;
  }

  get isValid(): boolean {
    return (
      this.usernameError === undefined && this.displayNameError === undefined && this.passwordlessConsent
    );
  }

  /** What the shop is told; fails while anything is wrong. */
  get requestIdentity(): JsonObject {
    if (!this.isValid) throw new FormatError('invalid_registration_identity');
    return {
      username: this.username.trim(),
      display_name: this.displayName.trim(),
      credential_policy: 'otp_only',
      passwordless_consent: true,
    };
  }

  toString(): string {
    return `RegistrationIdentity([redacted], valid: ${this.isValid})`;
  }
}

/** What the shop asks of new accounts. Only one form is known: a name of each kind, and codes in the place of a password. */
export class RegistrationIdentityPolicy {
  private static readonly _known = new RegistrationIdentityPolicy();

  private constructor() {}

  /** Nothing for a form that this version does not know. */
  static tryParse(value: unknown): RegistrationIdentityPolicy | undefined {
    if (!isJsonObject(value) || !Array.isArray(value.fields)) return undefined;
    const { credential_policy: credential, passwordless_consent_required: consent, fields } = value;
    const asksForNames =
      fields.length === 2 && fields.includes('username') && fields.includes('display_name');
    const isKnown = credential === 'otp_only' && consent === true && asksForNames;
    return isKnown ? RegistrationIdentityPolicy._known : undefined;
  }
}
