/**
 * How far the account has taken over a change to a favourite or a cart line: nothing waits, a change waits
 * until it can be sent, or it is on its way.
 */
export type CollectionSaveState = 'idle' | 'queued' | 'saving';
