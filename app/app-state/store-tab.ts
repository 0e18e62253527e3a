/** The store's tabs by their places. */
export const StoreTab = { home: 0, products: 1, favorites: 2, cart: 3, account: 4 } as const;
export type StoreTab = (typeof StoreTab)[keyof typeof StoreTab];
