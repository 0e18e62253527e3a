/** What of the hub decides whether catalogs may pass from phone to phone. */
export interface CatalogExchangeRights {
  readonly clientSupport: { readonly blocksStore: boolean };
  readonly auth: { readonly accountSuspension: object | undefined };
}

export function mayExchangeCatalog({ clientSupport, auth }: CatalogExchangeRights): boolean {
  return !clientSupport.blocksStore && auth.accountSuspension === undefined;
}
