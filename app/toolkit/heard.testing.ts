import { onTestFinished } from 'vitest';

/** What a screen reader hears from now on without being led there, however soon it is gone again. For tests. */
export function listen(): readonly string[] {
  const heard: string[] = [];
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) {
      const place = (target as Element).closest?.('[role=status], [role=alert], [aria-live]');
      if (place?.textContent) heard.push(place.textContent);
    }
  });
  observer.observe(document.body, { childList: true, subtree: true });
  onTestFinished(() => observer.disconnect());
  return heard;
}
