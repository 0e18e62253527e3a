/** How a new shopper wants to be called. Never written to a log. */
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
}
