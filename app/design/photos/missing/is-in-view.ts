/** Whether some of an element lies within everything that scrolls around it. */
export function isInView(element: Element | null): boolean {
  // An element out of the document has no place on the page, so it counts as unseen.
  if (!element?.isConnected) return false;
  const box = element.getBoundingClientRect();
  if (!(box.width > 0 && box.height > 0)) return false;
  for (let around = element.parentElement; around; around = around.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(around);
    // Such an ancestor does not clip, so what overflows it can still be seen.
    if (overflowX === 'visible' && overflowY === 'visible') continue;
    const view = around.getBoundingClientRect();
    // Touching edges do not count: a top of 600 against a bottom of 600 is out of view.
    const overlaps =
      box.left < view.right && box.right > view.left && box.top < view.bottom && box.bottom > view.top;
    if (!overlaps) return false;
  }
  return true;
}
