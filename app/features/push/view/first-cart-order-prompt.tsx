import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** Offers order notices to who has filled a first cart. Not available yet: it never asks. */
export function FirstCartOrderPrompt(_: {
  navigator: PageStackController;
  /** The shopper is in the store and nothing lies over it. */
  active: boolean;
}) {
  return null;
}
