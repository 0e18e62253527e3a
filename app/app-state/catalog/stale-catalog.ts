/** What is on screen and may be out of date, waiting to be read again. */
export class StaleCatalog {
  readonly products = new Set<number>();
  /** The product list as a whole. */
  listing = false;
  /** The open product page. */
  page = false;

  get any(): boolean {
    return this.products.size > 0 || this.listing || this.page;
  }
}
