import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** Shows a catalog that another phone has handed over. None is taken: @notAvailable */
export function ZvCatalogInbox(_: {
  navigator: PageStackController;
  /** The shopper is in the store and nothing lies over it. */
  active: boolean;
}) {
  return null;
}
