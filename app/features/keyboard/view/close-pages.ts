import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';

/** Leaves every page above the first one, as the shopper would by going back. False when one of them refuses. */
export function closePages(stack: PageStackController): boolean {
  while (stack.canPop) {
    const { top } = stack;
    stack.maybePop();
    if (top.isActive) return false;
  }
  return true;
}
