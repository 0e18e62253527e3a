/** The chosen filters can't be served now; the network is not to blame. */
export class CatalogFilterUnavailable extends Error {
  override readonly name = 'CatalogFilterUnavailable';
}

/** The shopper changed while the catalog was being read; the shop is not to blame. */
export class CatalogQueryCancelled extends Error {
  override readonly name = 'CatalogQueryCancelled';
}
