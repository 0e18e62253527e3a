import { onTestFinished } from 'vitest';

/** What a screen reader hears from now on without being led there, however soon it is gone again. For tests. */
export function listen(): readonly string[] {
  const heard: string[] = [];
  const observer = new MutationObserver((changes) => {
    const places = changes.map(({ target }) =>
      (target as Element).closest?.('[role=status], [role=alert], [aria-live]'),
    );
    for (const place of new Set(places)) {
      if (!place || place.ariaLive === 'off') continue;
      const words = place.cloneNode(true) as Element;
      for (const hidden of words.querySelectorAll('[aria-hidden=true]')) hidden.remove();
      if (words.textContent) heard.push(words.textContent);
    }
  });
  observer.observe(document.body, { childList: true, subtree: true });
  onTestFinished(() => observer.disconnect());
  return heard;
}
