import type { Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { parseInstant } from '../../base/instant.ts';
import { isJsonObject, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import {
  passwordlessConsentError,
  RegistrationIdentity,
  RegistrationIdentityPolicy,
} from './registration-identity.ts';

/** What the shopper has filled in for a new account. */
export interface RegistrationDraft {
  readonly identity: RegistrationIdentity;
  readonly termsAccepted: boolean;
  /** A Google account that waits for this phone is linked to the new account. */
  readonly linkConsent: boolean;
}

const emptyDraft: RegistrationDraft = {
  identity: RegistrationIdentity.empty,
  termsAccepted: false,
  linkConsent: false,
};

/** The right to open an account for a verified phone, what was filled in for it, and what was sent. */
export class RegistrationFlow {
  grant: JsonObject | undefined;
  draft = emptyDraft;
  requestId: string | undefined;
  /** What was sent and may have reached the shop: it is repeated word for word. */
  submission: JsonObject | undefined;
  /** Rises with every reset, for screens and late answers. */
  draftRevision = 0;
  private readonly _session: AuthSession;
  private readonly _onExpired: () => void;
  private _expiryTimer: Timer | undefined;

  constructor(session: AuthSession, onExpired: () => void) {
    this._session = session;
    this._onExpired = onExpired;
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
    const grant = this._readGrant(answer);
    if (!grant) return false;
    if (this.grant && this.grant.registration_token !== grant.registration_token) this.reset();
    this.grant = grant;
    this.requestId ??= requestUuid();
    this._scheduleExpiry();
    return true;
  }

  /**
   * Settles what is sent: from the first time on it stays the same until the shop has answered, since it may
   * have arrived. `continuation` is the token of a Google account that waits for this phone.
   */
  freeze(draft: RegistrationDraft, continuation: string | undefined): JsonObject {
    const { identity } = draft;
    if (this.identityPolicy && !identity.isValid) {
      const message = identity.usernameError ?? identity.displayNameError ?? passwordlessConsentError;
      throw new AuthFailure(422, message);
    }
    this.requestId ??= requestUuid();
    const body = this._body(draft, continuation);
    if (!this.submission) {
      this.draft = draft;
      this.submission = body;
    } else if (JSON.stringify(body) !== JSON.stringify(this.submission)) {
      throw new AuthFailure(409, 'نتیجه درخواست قبلی هنوز مشخص نیست. همان اطلاعات را دوباره بررسی کنید.');
    }
    return { ...this.submission };
  }

  /** The shop has refused what was sent: the shopper may change it and send it as a new request. */
  thaw(): void {
    this.submission = undefined;
    this.requestId = undefined;
  }

  /** An expired grant may stay, so that the screen can say what happened. */
  reset({ keepGrant = false } = {}): void {
    this._expiryTimer?.cancel();
    if (!keepGrant) this.grant = undefined;
    this.thaw();
    this.draft = emptyDraft;
    this.draftRevision++;
  }

  /** What the record keeps of all this over a restart. */
  journal(): JsonObject {
    const { grant, requestId, submission } = this;
    const { identity, termsAccepted, linkConsent } = this.draft;
    return {
      ...(grant && { registration: grant }),
      ...(requestId !== undefined && { registration_request_id: requestId }),
      ...(grant && {
        registration_draft: {
          username: identity.username,
          display_name: identity.displayName,
          passwordless_consent: identity.passwordlessConsent,
          terms_accepted: termsAccepted,
          link_consent: linkConsent,
        },
      }),
      ...(submission && { registration_submission: submission }),
    };
  }

  /** Goes on where the last run ended; fails when the record is broken. */
  restoreJournal(record: JsonObject, continuation: string | undefined): void {
    if (!isJsonObject(record.registration)) return;
    this.reset();
    const grant = this._readGrant(record.registration);
    if (!grant || textForm(grant.registration_token).length > 20_000) return;
    this.grant = grant;
    this.requestId = readRequestId(record.registration_request_id);
    this.draft = readDraft(objectMap(record.registration_draft));
    if (isJsonObject(record.registration_submission)) {
      const body = this._body(this.draft, continuation);
      const isSame = JSON.stringify(body) === JSON.stringify(record.registration_submission);
      if (this.requestId === undefined || this.isPolicyUnsupported || !isSame) {
        throw new FormatError('What was sent does not fit what was filled in');
      }
      this.submission = body;
    }
    this._scheduleExpiry();
  }

  /** The phone may have slept through the end. */
  checkExpiry(): void {
    if (this._expiryTimer?.active) this._scheduleExpiry();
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
      this._onExpired();
    });
  }

  private _readGrant(source: JsonObject): JsonObject | undefined {
    const { registration_token: token, expires_at: expiresAt, terms } = source;
    const expiry = parseInstant(textForm(expiresAt));
    if (typeof token !== 'string' || token === '' || expiry === undefined) return undefined;
    if (expiry <= this._session.clock.now()) return undefined;
    return {
      registration_token: token,
      expires_at: expiresAt ?? null,
      terms: objectMap(terms),
      ...('identity_policy' in source && { identity_policy: source.identity_policy }),
    };
  }

  private _body(draft: RegistrationDraft, continuation: string | undefined): JsonObject {
    return {
      registration_token: this.grant?.registration_token ?? null,
      request_id: this.requestId ?? null,
      terms_accepted: draft.termsAccepted,
      device_name: 'Zelvora Android',
      ...(continuation !== undefined && { continuation_token: continuation }),
      ...(continuation !== undefined && draft.linkConsent && { link_consent: true }),
      ...(this.identityPolicy && { identity: draft.identity.requestIdentity }),
    };
  }
}

function readRequestId(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value === 'string' && /^[a-f0-9-]{36}$/.test(value)) return value;
  throw new FormatError('The request has no id');
}

function readDraft(draft: JsonObject): RegistrationDraft {
  if (Object.keys(draft).length === 0) return emptyDraft;
  const { username, display_name: displayName, passwordless_consent: consent } = draft;
  const { terms_accepted: termsAccepted, link_consent: linkConsent } = draft;
  const isNamed = typeof username === 'string' && typeof displayName === 'string';
  const isDecided =
    typeof consent === 'boolean' && typeof termsAccepted === 'boolean' && typeof linkConsent === 'boolean';
  if (!isNamed || !isDecided) throw new FormatError('The draft is incomplete');
  return { identity: new RegistrationIdentity(username, displayName, consent), termsAccepted, linkConsent };
}
