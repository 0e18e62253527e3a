/** Sync state of a change to a favourite or a cart line; `queued` until it can be sent. */
export type CollectionSaveState = 'idle' | 'queued' | 'saving';
