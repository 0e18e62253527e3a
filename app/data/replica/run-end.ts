import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica-outcome.ts';

/** Thrown to end a synchronisation anywhere within it, with the outcome that it has. */
export class RunEnd extends Error {
  override readonly name = 'RunEnd';
  readonly outcome: CatalogReplicaOutcome;
  readonly validation: CatalogValidationIssue | undefined;

  constructor(outcome: CatalogReplicaOutcome, validation?: CatalogValidationIssue) {
    super(validation ? `${outcome}: ${validation}` : outcome);
    this.outcome = outcome;
    this.validation = validation;
  }

  /** The next reading can use what this one has read. */
  get mayGoOn(): boolean {
    return this.outcome === 'transientFailure' || this.outcome === 'superseded';
  }
}
