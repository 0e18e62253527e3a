/**
 * How a retry ended: the page on screen is fresh, something on it still is not, or the shopper has moved on
 * meanwhile.
 */
export type ConnectionRetryOutcome = 'refreshed' | 'stillOffline' | 'superseded';
