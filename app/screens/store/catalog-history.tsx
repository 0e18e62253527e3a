/** The products that the shopper has looked at last. */
export function CatalogHistory() {
  return null;
}
