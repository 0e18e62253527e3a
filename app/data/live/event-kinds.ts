import type { JsonValue } from '../../base/json.ts';

/** The kinds of events about the catalog, the same for everybody. `CatalogChange` says what follows from each. */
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

interface AccountEventTraits {
  /** The account's own pages show what has changed. */
  readonly isShown: boolean;
  /** It also comes as a push message. */
  readonly isPushed: boolean;
}

/** Stands for events that were missed: everything of the account may have changed. */
export const accountInvalidatedKind = 'account.invalidated';

/** The kinds of events about one account. `AccountNews` and `AuthController.accountInvalidated` say what follows. */
const accountEvents = {
  'profile.updated': { isShown: true, isPushed: true },
  'order.updated': { isShown: true, isPushed: true },
  'cart.updated': { isShown: false, isPushed: true },
  'favorites.updated': { isShown: false, isPushed: false },
  'history.updated': { isShown: false, isPushed: false },
  'ticket.updated': { isShown: true, isPushed: true },
  'message.created': { isShown: true, isPushed: true },
  'notification.created': { isShown: true, isPushed: true },
  'notification.read': { isShown: false, isPushed: false },
  [accountInvalidatedKind]: { isShown: false, isPushed: true },
} as const satisfies Record<string, AccountEventTraits>;

export type AccountEventKind = keyof typeof accountEvents;

/** A live event of the shop, whichever transport it has come by. */
export type ShopEvent =
  | {
      readonly about: 'catalog';
      readonly name: string;
      /** The same on every road that the event takes. */
      readonly eventId: string | undefined;
      readonly data: JsonValue | undefined;
    }
  | {
      readonly about: 'account';
      readonly name: AccountEventKind;
      readonly eventId: string | undefined;
    };

/** Under this kind the shop tells of orders, also in the account's notifications. */
export const orderKind = 'order.updated' satisfies AccountEventKind;

/** Reads what the shop says of an account; that something was missed is no such word. */
export function readAccountKind(name: string): AccountEventKind | undefined {
  return isAccountKind(name) && name !== accountInvalidatedKind ? name : undefined;
}

/** Reads what a push message says of an account. */
export function readPushedKind(name: unknown): AccountEventKind | undefined {
  return isAccountKind(name) && accountEvents[name].isPushed ? name : undefined;
}

export function isShownInAccount(kind: AccountEventKind): boolean {
  return accountEvents[kind].isShown;
}

function isAccountKind(name: unknown): name is AccountEventKind {
  return typeof name === 'string' && Object.hasOwn(accountEvents, name);
}

/** Tells how many look at a product; never replayed. */
export const viewerPresenceKind = 'product.viewer_presence.changed';
