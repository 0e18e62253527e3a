/** Ends when nothing moves the element any more; at once where the shopper wants no motion. */
export async function motionEnded(element: Element): Promise<void> {
  await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
}
