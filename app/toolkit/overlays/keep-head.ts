/**
 * Animates the height of a surface in the middle of the screen: when its inside grows or shrinks, its end alone glides
 * to the new place, and its head just as far as that needs the room.
 */
export function keepHead(surface: HTMLElement): () => void {
  let above: number | undefined;
  let shown: { readonly top: number; readonly height: number } | undefined;
  let glide: Animation | undefined;

  const place = () => {
    surface.style.marginBlock = '';
    const middle = Number.parseFloat(getComputedStyle(surface).marginBlockStart);
    if (surface.offsetHeight === 0) return; // what it shows is still being fetched
    above ??= middle;
    surface.style.marginBlock = `${Math.min(above, 2 * middle)}px auto`;
    shown = { top: surface.offsetTop, height: surface.offsetHeight };
  };
  const placeAnew = () => {
    glide?.cancel();
    above = undefined;
    place();
  };
  const follow = () => {
    if (glide?.playState === 'running') return; // it looks again when it has arrived
    const before = shown;
    place();
    changes.takeRecords(); // its own
    if (!before || !shown || before.height === shown.height) return;
    if (surface.closest('[data-reduced-motion]')) return;
    glide = surface.animate(
      {
        blockSize: [`${before.height}px`, `${shown.height}px`],
        translate: [`0 ${before.top - shown.top}px`, '0 0'],
        overflow: ['hidden', 'hidden'],
      },
      { duration: 180, easing: 'ease-out' },
    );
    glide.onfinish = follow;
  };
  const changes = new MutationObserver(follow);

  place();
  changes.observe(surface, { attributes: true, characterData: true, childList: true, subtree: true });
  window.addEventListener('resize', placeAnew);
  return () => {
    changes.disconnect();
    window.removeEventListener('resize', placeAnew);
  };
}
