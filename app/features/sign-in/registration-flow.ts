import type { Timer } from '../../base/clock.ts';
import { parseInstant } from '../../base/instant.ts';
import { type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/random.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import { RegistrationIdentity, RegistrationIdentityPolicy } from './registration-identity.ts';

/** The right to open an account for a verified phone, and what the shopper has filled in for it. */
export class RegistrationFlow {
  grant: JsonObject | undefined;
  requestId: string | undefined;
  /** What was sent and may have reached the shop: it is repeated word for word. */
  submission: JsonObject | undefined;
  identity = RegistrationIdentity.empty;
  termsAccepted = false;
  linkConsent = false;
  /** Rises with every reset, for screens and late answers. */
  draftRevision = 0;
  private readonly _session: AuthSession;
  private _expiryTimer: Timer | undefined;

  constructor(session: AuthSession) {
    this._session = session;
  }

  get ready(): boolean {
    const expiresAt = this._expiresAt;
    return expiresAt !== undefined && expiresAt > this._session.clock.now();
  }

  /** What the shop wants to know of the new shopper; nothing when it asks for no names. */
  get identityPolicy(): RegistrationIdentityPolicy | undefined {
    return RegistrationIdentityPolicy.tryParse(this.grant?.identity_policy);
  }

  /** The shop wants something that this version does not know. */
  get isPolicyUnsupported(): boolean {
    return (this.grant?.identity_policy ?? null) !== null && !this.identityPolicy;
  }

  /** Takes the grant in the shop's answer; false when it holds none that is still good. */
  open(answer: JsonObject): boolean {
    const { registration_token: token, expires_at: expiresAt, terms } = answer;
    const expiry = parseInstant(textForm(expiresAt));
    if (typeof token !== 'string' || token === '' || expiry === undefined) return false;
    if (expiry <= this._session.clock.now()) return false;
    if (this.grant && this.grant.registration_token !== token) this.reset();
    this.grant = {
      registration_token: token,
      expires_at: expiresAt ?? null,
      terms: objectMap(terms),
      ...('identity_policy' in answer && { identity_policy: answer.identity_policy }),
    };
    this.requestId ??= requestUuid();
    this._scheduleExpiry();
    return true;
  }

  /** An expired grant may stay, so that the screen can say what happened. */
  reset({ keepGrant = false } = {}): void {
    this._expiryTimer?.cancel();
    if (!keepGrant) this.grant = undefined;
    this.requestId = undefined;
    this.submission = undefined;
    this.identity = RegistrationIdentity.empty;
    this.termsAccepted = false;
    this.linkConsent = false;
    this.draftRevision++;
  }

  dispose(): void {
    this._expiryTimer?.cancel();
  }

  private get _expiresAt(): number | undefined {
    return this.grant && parseInstant(textForm(this.grant.expires_at));
  }

  private _scheduleExpiry(): void {
    this._expiryTimer?.cancel();
    const expiresAt = this._expiresAt;
    if (expiresAt === undefined) return;
    const { clock } = this._session;
    this._expiryTimer = clock.after(expiresAt - clock.now(), () => {
      this.reset({ keepGrant: true });
      this._session.changed();
    });
  }
}
