/** A message that makes room fades at the head of the screen, and comes up again where it stands now. */
export function goAside(card: HTMLElement): void {
  if (card.closest('[data-reduced-motion]')) return;
  const head = card.parentElement?.getBoundingClientRect().top ?? 0;
  const atHead = `0 ${head - card.getBoundingClientRect().top}px`;
  card.animate(
    [
      { translate: atHead, opacity: 1 },
      { translate: atHead, opacity: 0, offset: 0.4 },
      { translate: '0 8%', opacity: 0, offset: 0.4 },
      { translate: '0', opacity: 1 },
    ],
    { duration: 340, easing: 'ease-out' },
  );
}
