import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';

/**
 * Leaves every page above `last`, the first one when not given, as the shopper would by going back. False when one
 * of them refuses.
 */
export function closePages(
  stack: PageStackController,
  last: StackRoute | undefined = stack.routes[0],
): boolean {
  while (stack.top !== last) {
    const { top } = stack;
    stack.maybePop();
    if (top.isActive) return false;
  }
  return true;
}
