/** What happens to the catalog, for everybody to hear. */
export const catalogEventKinds: ReadonlySet<string> = new Set([
  'currency.updated',
  'search.invalidated',
  'product.updated',
  'product.media.updated',
  'media.preparation.changed',
  'product.created',
  'product.deleted',
  'product.stock.changed',
  'catalog.updated',
  'inventory.updated',
]);

/** What happens to one account. */
export const accountEventKinds: ReadonlySet<string> = new Set([
  'profile.updated',
  'order.updated',
  'cart.updated',
  'favorites.updated',
  'history.updated',
  'ticket.updated',
  'message.created',
  'notification.created',
  'notification.read',
]);

/** Stands for events that were missed: everything of the account may have changed. */
export const accountInvalidatedKind = 'account.invalidated';

/** Tells how many look at a product; never replayed. */
export const viewerPresenceKind = 'product.viewer_presence.changed';
