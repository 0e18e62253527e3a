/*
 * Holds the phone number being typed, in memory, and gives it out only while the session and the
 * Google flow allow it.
 */
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';

/** Keeps a half-typed number while the shopper looks around, until somebody is signed in. Never stored. */
export class LoginPhoneDraft {
  private readonly _session: AuthSession;
  private readonly _google: GooglePhoneContinuation;
  private _text = '';

  constructor(session: AuthSession, google: GooglePhoneContinuation) {
    this._session = session;
    this._google = google;
  }

  get text(): string {
    // Hidden, not wiped: the text shows again if the conditions return.
    return this._isAllowed ? this._text : '';
  }

  update(text: string): void {
    if (!this._isAllowed) return;
    // Unfit text empties the draft instead of being trimmed: "0912 345" is kept, "0912x" leaves
    // nothing.
    this._text = text.length <= 32 && /^[0-9۰-۹٠-٩+ ()-]*$/.test(text) ? text : '';
  }

  clear(): void {
    this._text = '';
  }

  private get _isAllowed(): boolean {
    const { disposed, privateContextAllowed, hasAccount } = this._session;
    return !disposed && privateContextAllowed && !hasAccount && !this._google.held && !this._google.expired;
  }
}
