import type { CatalogReadContext } from '../../data/catalog-read-retry.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ProductMemory } from './product-memory.ts';

/** The versions on which reads of the catalog depend: each notes them first, and compares before its answer counts. */
export class CatalogMarks {
  private readonly _auth: Pick<AuthController, 'sessionIdentity'>;
  private readonly _memory: Pick<ProductMemory, 'generation'>;
  private _request = 0;

  constructor(auth: Pick<AuthController, 'sessionIdentity'>, memory: Pick<ProductMemory, 'generation'>) {
    this._auth = auth;
    this._memory = memory;
  }

  /** How many listings the shopper has asked for. */
  get request(): number {
    return this._request;
  }

  /** How often the catalog has changed. */
  get generation(): number {
    return this._memory.generation;
  }

  /** The sign-in, or nothing for a guest. */
  get account(): string | undefined {
    return this._auth.sessionIdentity;
  }

  /** The shopper asks for a listing: reads for an earlier one have lost their meaning. */
  beginRequest(): CatalogMoment {
    this._request++;
    return this.now();
  }

  now(): CatalogMoment {
    return new CatalogMoment(this);
  }
}

/** The versions as they were when something was asked, and whether they still are. */
export class CatalogMoment {
  readonly request: number;
  readonly generation: number;
  readonly account: string | undefined;
  private readonly _marks: CatalogMarks;

  constructor(marks: CatalogMarks) {
    this.request = marks.request;
    this.generation = marks.generation;
    this.account = marks.account;
    this._marks = marks;
  }

  get isRequestCurrent(): boolean {
    return this.request === this._marks.request;
  }

  get isCatalogCurrent(): boolean {
    return this.generation === this._marks.generation;
  }

  get isAccountCurrent(): boolean {
    return this.account === this._marks.account;
  }

  get isCurrent(): boolean {
    return this.isRequestCurrent && this.isCatalogCurrent && this.isAccountCurrent;
  }

  /** The same for those who only compare. */
  get context(): CatalogReadContext {
    return [this.generation, this.request, this.account];
  }
}
