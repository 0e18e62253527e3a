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
const accountKinds = [
  'profile.updated',
  'order.updated',
  'cart.updated',
  'favorites.updated',
  'history.updated',
  'ticket.updated',
  'message.created',
  'notification.created',
  'notification.read',
] as const;

/** Stands for events that were missed: everything of the account may have changed. */
export const accountInvalidatedKind = 'account.invalidated';

export type AccountEventKind = (typeof accountKinds)[number] | typeof accountInvalidatedKind;

/** Under this kind the shop tells of orders, also in the account's notifications. */
export const orderKind = 'order.updated' satisfies AccountEventKind;

/** Reads what the shop says of an account; that something was missed is no such word. */
export function readAccountKind(name: string): AccountEventKind | undefined {
  return accountKinds.find((kind) => kind === name);
}

/** Tells how many look at a product; never replayed. */
export const viewerPresenceKind = 'product.viewer_presence.changed';
