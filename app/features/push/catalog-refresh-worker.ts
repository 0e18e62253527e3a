import type { StoreRepository } from '../../data/store-repository.ts';
import type { PageMethods } from '../../platform/phone-methods.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import { type CatalogSubscription, catalogRefreshChannel } from './catalog-subscription.ts';

interface RefreshRun {
  /** The day that the phone asks for, such as "2024-05-01". */
  readonly key: string;
  readonly isTrial: boolean;
}

export interface CatalogRefreshWorkerOptions {
  readonly channels: Channels;
  /** Nothing where there is no application, only the work itself. */
  readonly subscription: CatalogSubscription | undefined;
  readonly repositoryFactory: () => Promise<StoreRepository>;
  /** The repository is made for each run and ends with it. */
  readonly ownsRepository: boolean;
}

/** Renews the offline catalog when the phone asks for it, for as long as the phone allows. */
export class CatalogRefreshWorker {
  private readonly _options: CatalogRefreshWorkerOptions;
  private _run: RefreshRun | undefined;
  private _ownedRepository: StoreRepository | undefined;

  constructor(options: CatalogRefreshWorkerOptions) {
    this._options = options;
  }

  get subscription(): CatalogSubscription | undefined {
    return this._options.subscription;
  }

  /** Begins to answer the phone. */
  async start(): Promise<void> {
    const { channels } = this._options;
    channels.handle(catalogRefreshChannel, (method, argument) => this.handle(method, argument));
    await channels.invoke(catalogRefreshChannel, 'ready').catch(() => undefined); // a phone without it never asks
  }

  async handle(
    method: keyof PageMethods[typeof catalogRefreshChannel],
    argument: unknown,
  ): Promise<HostValue> {
    const { subscription } = this;
    if (subscription) {
      if (method === 'qualify') return subscription.qualify(argument === true);
      if (method === 'trialReady') return subscription.trialReady;
      if (method === 'trialStatus') return subscription.trialStatus;
    }
    if (typeof argument !== 'string' || !/^[0-9]{4}-[0-9]{2}-[0-9]{2}$/.test(argument)) return false;
    if (method === 'cancel') {
      if (argument === this._run?.key) this._cancel();
      return true;
    }
    const isTrial = method === 'trialRefresh';
    const isKnown = method === 'refresh' || (isTrial && subscription?.trialReady === true);
    return isKnown && !this._run ? this._refresh({ key: argument, isTrial }) : false;
  }

  private async _refresh(run: RefreshRun): Promise<boolean> {
    this._run = run;
    const { repositoryFactory, ownsRepository } = this._options;
    const permitted = () => this._permitted(run);
    try {
      if (!(await permitted())) return false;
      const repository = await repositoryFactory();
      if (this._run !== run) {
        if (ownsRepository) repository.dispose();
        return false;
      }
      if (ownsRepository) this._ownedRepository = repository;
      const isDone = (await permitted()) && (await repository.syncCatalogReplica({ authorized: permitted }));
      return isDone === true && (await permitted());
    } catch {
      return false; // the phone asks again another day
    } finally {
      if (this._run === run) this._cancel();
    }
  }

  /** Whether a run may go on; asked again and again, because the phone can change its mind. */
  private async _permitted(run: RefreshRun): Promise<boolean> {
    const isWanted = () => this._run === run && (!run.isTrial || this.subscription?.trialReady === true);
    if (!isWanted()) return false;
    try {
      const method = run.isTrial ? 'trialAuthorized' : 'authorized';
      const answer = await this._options.channels.invoke(catalogRefreshChannel, method, run.key);
      return answer === true && this._run === run;
    } catch {
      return false; // without an answer there is no permission
    }
  }

  private _cancel(): void {
    this._run = undefined;
    this._ownedRepository?.dispose();
    this._ownedRepository = undefined;
  }
}
