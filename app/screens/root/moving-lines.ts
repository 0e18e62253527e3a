/**
 * Whether what lies here moves up, because a line above it is leaving its list (`data-leaving`). Whoever taps on it was
 * aiming at the line before, which was here when the finger set out.
 */
export function isMovingUp(target: Element): boolean {
  const line = target.closest('[data-product]');
  if (!line) return false;
  const { top } = line.getBoundingClientRect();
  return Array.from(document.querySelectorAll('[data-leaving]')).some(
    (leaving) => leaving.getBoundingClientRect().top < top,
  );
}
