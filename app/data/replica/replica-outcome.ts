/** How the last attempt to renew the offline catalog ended. */
export type CatalogReplicaOutcome =
  | 'idle'
  /** What is stored is complete, unchanged and young enough; nothing was fetched. */
  | 'fresh'
  | 'committed'
  /** Waits until the application is in front again. */
  | 'paused'
  /** Given up, because the catalog changed or nobody wants it any more. */
  | 'superseded'
  | 'transientFailure'
  | 'retryExhausted'
  | 'storageFailure'
  | 'invalidResponse'
  | 'capacityExceeded';

/** What was wrong with an answer that broke the rules of the offline catalog. */
export type CatalogValidationIssue =
  'payload' | 'pagination' | 'productIdentity' | 'modelIdentity' | 'models' | 'metadata' | 'overlap';
