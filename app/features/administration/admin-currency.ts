import type { JsonObject } from '../../base/json.ts';
import { NotStored } from '../../data/not-stored.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { hasStatus, isOvertaken, isRefusal } from '../../data/shop-failures.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import type { SecureStore } from '../../platform/platform.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure } from './admin-failure.ts';
import { AdminFrame, type AdminGrant } from './admin-frame.ts';
import { AdminOperations } from './admin-operations.ts';
import { type CurrencyCode, CurrencyIntent, validCurrency } from './currency-intent.ts';

export interface AdminCurrencyResult {
  readonly outcome: 'pending' | 'confirmed' | 'unknown' | 'conflict' | 'failed';
  /** The new rates once they are confirmed, until then those that the edit started from. */
  readonly rates: StoreRates;
}

const capability = 'admin_currency';
const path = '/admin/currency';
const inFlight: ReadonlySet<string | undefined> = new Set([
  'pending',
  'accepted',
  'queued',
  'processing',
  'running',
  'dispatching',
  'applying',
  'publishing',
  'awaiting_delivery',
  'pending_publication',
]);

/**
 * Reads and edits the exchange rates. The shop applies an edit asynchronously, so it is recorded on the phone, sent
 * once, and its outcome is read under its id, also after a restart.
 */
export class AdminCurrency {
  private readonly _auth: AuthController;
  private readonly _store: SecureStore;
  private readonly _frame: AdminFrame;

  constructor(auth: AuthController, store: SecureStore) {
    this._auth = auth;
    this._store = store;
    this._frame = new AdminFrame(auth);
  }

  /** Known once the first operation of a sign-in has looked for a kept edit. */
  get pending(): boolean {
    const { nativeAdminGrant: grant } = this._auth;
    if (!grant || !this._auth.allowsNativeAdmin(capability)) return false;
    return AdminOperations.known(this._auth, grant)?.intent !== undefined;
  }

  read(): Promise<StoreRates> {
    return this._alone(async (ledger, grant) => {
      ledger.rates = undefined;
      const rates = ledger.intent?.before ?? (await this._readRates(grant));
      this._stillAdmin(grant);
      ledger.ratesGrant = grant;
      ledger.rates = rates;
      return rates;
    });
  }

  edit(code: CurrencyCode, amount: number, date: string, base: StoreRates): Promise<AdminCurrencyResult> {
    return this._alone(async (ledger, grant) => {
      if (ledger.intent) throw adminFailure(423);
      if (ledger.ratesGrant !== grant || ledger.rates !== base) throw adminFailure(409);
      const isSame = base.rates.some(
        (rate) => rate.code === code && rate.priceToman === amount && rate.effectiveDate === date,
      );
      if (isSame || !validCurrency({ code, amount, date })) throw adminFailure(400);

      const intent = new CurrencyIntent({ code, amount, date }, base);
      await this._store.write(ledger.journalKey, JSON.stringify(intent.receipt())).catch(NotStored.tell);
      ledger.intent = intent;
      ledger.rates = undefined;
      try {
        this._stillAdmin(grant);
      } catch (error) {
        await this._forget(ledger);
        throw error;
      }
      return (await this._send(ledger, grant, intent)) ?? this._settle(ledger, grant);
    });
  }

  /** Asks what became of the kept edit. */
  check(): Promise<AdminCurrencyResult> {
    return this._alone((ledger, grant) => this._settle(ledger, grant));
  }

  private async _alone<T>(work: (ledger: AdminOperations, grant: AdminGrant) => Promise<T>): Promise<T> {
    const grant = this._frame.adminGrant(capability);
    const ledger = AdminOperations.of(this._auth, grant);
    if (ledger.currencyBusy) throw adminFailure(423);
    ledger.currencyBusy = true;
    try {
      if (!ledger.intent) {
        const record = await this._store.read(ledger.journalKey);
        this._stillAdmin(grant);
        if (record !== undefined) ledger.intent = CurrencyIntent.restore(record);
      }
      return await work(ledger, grant);
    } catch (error) {
      throw error instanceof AuthFailure || error instanceof NotStored ? error : adminFailure(503);
    } finally {
      ledger.currencyBusy = false;
    }
  }

  /** Gives the outcome when the shop's answer tells it; nothing when it must be asked for. */
  private async _send(
    ledger: AdminOperations,
    grant: AdminGrant,
    intent: CurrencyIntent,
  ): Promise<AdminCurrencyResult | undefined> {
    const rates = intent.before;
    try {
      const answer = await this._frame.adminRequest(grant, capability, 'POST', path, {
        body: intent.body(),
        expected: 202,
        revision: rates.revision,
      });
      return inFlight.has(phaseOf(answer, intent)) ? { outcome: 'pending', rates } : undefined;
    } catch (error) {
      if (!isRefusal(error)) return undefined;
      this._stillAdmin(grant);
      await this._forget(ledger);
      this._stillAdmin(grant);
      if (!isOvertaken(error)) throw error;
      return { outcome: 'conflict', rates };
    }
  }

  private async _settle(ledger: AdminOperations, grant: AdminGrant): Promise<AdminCurrencyResult> {
    const { intent } = ledger;
    if (!intent) throw adminFailure(409);
    const rates = intent.before;
    let isAnswered = false;
    try {
      const answer = await this._frame.adminRequest(
        grant,
        capability,
        'GET',
        `${path}/requests/${intent.id}`,
      );
      isAnswered = true;
      const phase = phaseOf(answer, intent);
      if (inFlight.has(phase)) return { outcome: 'pending', rates };
      const result = phase === 'confirmed' ? await this._proof(grant, intent, answer) : refusal(phase, rates);
      if (result.outcome === 'unknown') return result;

      this._stillAdmin(grant);
      await this._forget(ledger);
      this._stillAdmin(grant);
      if (result.outcome === 'confirmed') {
        ledger.rates = result.rates;
        ledger.ratesGrant = grant;
      }
      return result;
    } catch (error) {
      if (!(error instanceof AuthFailure)) throw error;
      this._stillAdmin(grant);
      if (hasStatus(error, 401, 403)) throw error;
      if (isAnswered || !isOvertaken(error)) return { outcome: 'unknown', rates };
      await this._forget(ledger);
      this._stillAdmin(grant);
      return { outcome: 'conflict', rates };
    }
  }

  /** "confirmed" is believed when the shop's rates show the edit in the very state that it names. */
  private async _proof(
    grant: AdminGrant,
    intent: CurrencyIntent,
    { committed_state_revision: revision }: JsonObject,
  ): Promise<AdminCurrencyResult> {
    const isRevision = typeof revision === 'string' && /^sha256:[a-f0-9]{64}$/.test(revision);
    if (isRevision && revision !== intent.before.revision) {
      const rates = await this._readRates(grant);
      if (rates.revision === revision && intent.matches(rates)) return { outcome: 'confirmed', rates };
    }
    return { outcome: 'unknown', rates: intent.before };
  }

  private async _readRates(grant: AdminGrant): Promise<StoreRates> {
    const rates = StoreRates.parse(await this._frame.adminRequest(grant, capability, 'GET', path));
    if (!rates) throw adminFailure(502);
    return rates;
  }

  /** The outcome of the edit is known, or it was never sent. */
  private async _forget(ledger: AdminOperations): Promise<void> {
    await this._store.delete(ledger.journalKey);
    ledger.intent = undefined;
    ledger.rates = undefined;
  }

  private _stillAdmin(grant: AdminGrant): void {
    this._frame.stillAdmin(grant, capability);
  }
}

/** How far the shop says that the edit is; nothing when the answer is about another one or contradicts itself. */
function phaseOf(answer: JsonObject, { id }: CurrencyIntent): string | undefined {
  const state = answer.state ?? answer.status;
  const status = answer.status ?? state;
  return answer.request_id === id && state === status && typeof state === 'string' ? state : undefined;
}

function refusal(phase: string | undefined, rates: StoreRates): AdminCurrencyResult {
  if (phase === 'superseded' || phase === 'conflict') return { outcome: 'conflict', rates };
  return { outcome: phase === 'cancelled' || phase === 'failed' ? 'failed' : 'unknown', rates };
}
