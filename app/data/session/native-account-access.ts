import { type JsonObject, objectMap } from '../../base/json.ts';
import type { AuthSession } from './auth-session.ts';
import { NativeAccountSuspension } from './native-account-suspension.ts';

export type AdminCapability = 'admin_currency' | 'admin_product_title' | 'admin_product_photos';

const capabilityNames: readonly AdminCapability[] = [
  'admin_currency',
  'admin_product_title',
  'admin_product_photos',
];

/** The sign-in to which an answer about the account belongs. */
export interface AccessScope {
  readonly sessionGeneration: number;
  readonly accountId: number;
  readonly sessionId: string;
}

/** One permission check, from its request to its answer. */
export interface CheckTicket {
  readonly accessGeneration: number;
  readonly signInGeneration: number;
  readonly scope: AccessScope;
}

interface AccessOptions {
  readonly session: AuthSession;
  /** Whether this controller speaks for the application itself to the shop itself. */
  readonly inContext: () => boolean;
  /** Whether nothing is under way that could change who is signed in. */
  readonly undisturbed: () => boolean;
}

/**
 * The account's admin permissions and its suspension, as the shop last confirmed them for this sign-in. Cached and
 * outdated answers are ignored.
 */
export class NativeAccountAccess {
  private readonly _session: AuthSession;
  private readonly _inContext: () => boolean;
  private readonly _undisturbed: () => boolean;
  private _accessGeneration = 0;
  /** The check that granted the capabilities. */
  private _grant: CheckTicket | undefined;
  private _capabilities: ReadonlySet<string> = new Set();
  /** The sign-in whose account has been read, or is being read. */
  private _checkedScope: AccessScope | undefined;
  private _suspensionScope: AccessScope | undefined;
  private _suspension: NativeAccountSuspension | undefined;
  private _messengerScope: AccessScope | undefined;
  private _foreground = true;

  constructor(options: AccessOptions) {
    this._session = options.session;
    this._inContext = options.inContext;
    this._undisturbed = options.undisturbed;
  }

  get shouldCheck(): boolean {
    const scope = this._scope();
    return (
      this._foreground &&
      scope !== undefined &&
      !sameScope(this._checkedScope, scope) &&
      !this._session.mergeNeedsRecovery
    );
  }

  /** The session came from a messenger, which never administers. */
  get isMessenger(): boolean {
    return sameScope(this._messengerScope, this._scope());
  }

  get suspension(): NativeAccountSuspension | undefined {
    return sameScope(this._suspensionScope, this._scope()) ? this._suspension : undefined;
  }

  /** The check that granted capabilities, as long as it holds; compared by identity. */
  get grant(): CheckTicket | undefined {
    return this._grant;
  }

  /** The account's data have changed: what was read under the grant must be read again, the right itself stays. */
  renewGrant(): void {
    if (this._grant) this._grant = { ...this._grant };
  }

  allows(name: string): boolean {
    return (
      this._grant !== undefined &&
      this._eligible &&
      this.isCurrent(this._grant) &&
      this.suspension === undefined &&
      this._capabilities.has(name)
    );
  }

  set foreground(foreground: boolean) {
    if (foreground === this._foreground) return;
    this._foreground = foreground;
    if (!foreground) this.retire();
  }

  /** Begins a fresh reading; nothing when there is no account to read. */
  begin(): CheckTicket | undefined {
    const scope = this._scope();
    if (!scope) return undefined;
    const hadGrant = this._grant !== undefined;
    this.retire();
    this._checkedScope = scope;
    const ticket = {
      accessGeneration: this._accessGeneration,
      signInGeneration: this._session.signInGeneration,
      scope,
    };
    if (hadGrant) this._session.changed();
    return ticket;
  }

  isCurrent(ticket: CheckTicket): boolean {
    return (
      ticket.accessGeneration === this._accessGeneration &&
      ticket.signInGeneration === this._session.signInGeneration &&
      sameScope(ticket.scope, this._scope())
    );
  }

  /** The shop could not be asked: the reading is due again. */
  miss(ticket: CheckTicket): void {
    if (!this.isCurrent(ticket)) return;
    this._checkedScope = undefined;
    this._session.changed();
  }

  /** Takes the shop's answer to a reading. */
  async observe(
    ticket: CheckTicket,
    status: number,
    headers: ReadonlyMap<string, string>,
    body: JsonObject,
  ): Promise<void> {
    if (!this.isCurrent(ticket) || !isFresh(headers)) return;
    const wasSuspended = this.suspension !== undefined;
    if (status === 403 && body.code === 'account_suspended') {
      const suspension = NativeAccountSuspension.parse(body.account_state);
      if (!suspension) return;
      this._suspension = suspension;
      this._suspensionScope = ticket.scope;
    } else {
      if (!isActiveAccount(status, body, ticket.scope.accountId)) return;
      this._suspension = undefined;
      this._suspensionScope = undefined;
      const named = objectMap(body.capabilities);
      if (this._eligible)
        this._capabilities = new Set(capabilityNames.filter((name) => named[name] === true));
      if (this._capabilities.size > 0) this._grant = ticket;
    }
    const isSuspended = this.suspension !== undefined;
    if (wasSuspended || isSuspended || this._grant) this._session.changed();
    if (wasSuspended !== isSuspended) await this._session.save();
  }

  /** Withdraws what was granted; it comes back only with a new reading. */
  retire(): void {
    this._accessGeneration++;
    this._grant = undefined;
    this._capabilities = new Set();
  }

  /** Withdraws what was granted as soon as something begins that could change who is signed in. */
  retireWhenDisturbed(): void {
    if (this._grant && !this._eligible) this.retire();
  }

  /** Starts over for the session held now, with what is known of it. */
  bind({ messenger = false, restriction }: { messenger?: boolean; restriction?: unknown } = {}): void {
    this.retire();
    this._checkedScope = undefined;
    this._messengerScope = messenger ? this._scope() : undefined;
    this._suspension = NativeAccountSuspension.parse(restriction);
    this._suspensionScope = this._suspension && this._scope();
  }

  /** What the stored record keeps of all this. */
  recordMarks(): JsonObject {
    const { suspension } = this;
    return {
      ...(this.isMessenger && { messenger_session: true }),
      ...(suspension && { account_restriction: suspension.stored() }),
    };
  }

  private get _eligible(): boolean {
    return (
      this._foreground &&
      this._scope() !== undefined &&
      !this.isMessenger &&
      !this._session.mergeNeedsRecovery &&
      this._undisturbed()
    );
  }

  private _scope(): AccessScope | undefined {
    const { signedIn, sessionId, accessToken, accountId, generation } = this._session;
    if (!signedIn || !this._inContext() || sessionId === undefined || !accessToken) return undefined;
    return { sessionGeneration: generation, accountId, sessionId };
  }
}

export function sameScope(one: AccessScope | undefined, other: AccessScope | undefined): boolean {
  return (
    one !== undefined &&
    one.sessionGeneration === other?.sessionGeneration &&
    one.accountId === other.accountId &&
    one.sessionId === other.sessionId
  );
}

/** An answer that no cache has kept. */
export function isFresh(headers: ReadonlyMap<string, string>): boolean {
  const directives = (headers.get('cache-control') ?? '').toLowerCase().split(',');
  const age = headers.get('age');
  return (
    directives.some((directive) => directive.trim() === 'no-store') && (age === undefined || age === '0')
  );
}

function isActiveAccount(status: number, body: JsonObject, accountId: number): boolean {
  if (status !== 200 || (body.code ?? null) !== null) return false;
  if (objectMap(body.profile).id !== accountId) return false;
  const state = body.account_state ?? undefined;
  return state === undefined || objectMap(state).status === 'active';
}
