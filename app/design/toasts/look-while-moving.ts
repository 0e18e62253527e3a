const lookMs = 150;
/** Whatever has begun to move is at rest after so many looks, or gives notice again. */
const looksUntilRest = 5;
/** What moves parts of the page without changing its elements. */
const movingEvents = ['click', 'focusin', 'focusout', 'input', 'resize', 'scroll', 'transitionend'];

/** Calls `look` again and again while parts of the page may change their places, and not while all of it rests. */
export function lookWhileMoving(look: () => void): () => void {
  let looksLeft = looksUntilRest;
  const moved = () => {
    looksLeft = looksUntilRest;
  };
  const stop = new AbortController();
  for (const name of movingEvents) {
    window.addEventListener(name, moved, { capture: true, passive: true, signal: stop.signal });
  }
  const changes = new MutationObserver(moved);
  changes.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
  const timer = setInterval(() => {
    if (looksLeft === 0) return;
    looksLeft--;
    look();
  }, lookMs);
  return () => {
    clearInterval(timer);
    changes.disconnect();
    stop.abort();
  };
}
