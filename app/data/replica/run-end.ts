import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica-outcome.ts';

/** Thrown to end a synchronisation anywhere within it, with the outcome that it has. */
export class RunEnd extends Error {
  override readonly name: string = 'RunEnd';
  readonly outcome: CatalogReplicaOutcome;
  readonly validation: CatalogValidationIssue | undefined;

  constructor(outcome: CatalogReplicaOutcome, validation?: CatalogValidationIssue) {
    super(validation ? `${outcome}: ${validation}` : outcome);
    this.outcome = outcome;
    this.validation = validation;
  }
}

/** The shop has answered from another state of its catalog than the one that is being read. */
export class Overtaken extends RunEnd {
  override readonly name = 'Overtaken';

  constructor() {
    super('transientFailure');
  }
}
