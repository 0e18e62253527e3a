/** True for a text by which the shop may name one state of its catalog. */
export function isCatalogRevision(revision: unknown): revision is string {
  return typeof revision === 'string' && /^[A-Za-z0-9:._-]{1,128}$/.test(revision);
}
