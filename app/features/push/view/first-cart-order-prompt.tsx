import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** Offers order notices to who has filled a first cart. It never asks: @notAvailable */
export function FirstCartOrderPrompt(_: {
  navigator: PageStackController;
  /** The shopper is in the store and nothing lies over it. */
  active: boolean;
}) {
  return null;
}
