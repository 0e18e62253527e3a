/*
 * Looks up what a key press would do and hands it back as a closure, so the lookup itself runs no
 * action and the caller decides when it happens. Modifiers are judged first, then the physical
 * place of the key, then its name.
 */
import type { ProductGalleryState } from './product-gallery-state.ts';

type Key = Pick<KeyboardEvent, 'key' | 'code' | 'repeat' | 'ctrlKey' | 'altKey' | 'metaKey' | 'shiftKey'>;

/** What a key does in the gallery; nothing for one that means nothing here. */
export function galleryKey(
  state: ProductGalleryState,
  { key, code, repeat, ctrlKey, altKey, metaKey, shiftKey }: Key,
  toggleFavorite: () => void,
): (() => void) | undefined {
  if (ctrlKey || altKey || metaKey) return undefined;
  const { zoom, index, pages } = state;
  // A held key repeats. The repeat gets an empty action instead of undefined, so it still counts
  // as a key of the gallery while a toggle does not flip back and forth.
  const once = (action: () => void) => (repeat ? () => undefined : action);
  const turn = (by: number) => () => state.show(index + by);
  // With pages from right to left at index 3, ArrowLeft asks for 4 and ArrowRight for 2.
  const left = pages.rightToLeft ? 1 : -1;
  if (key === '+' || key === '=' || code === 'Equal') return () => zoom.zoom(zoom.zoomTarget + 0.5);
  if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) return once(state.showOptions);
  // Has to follow the two checks above, since plus is often typed with Shift and Shift+F10 needs
  // it.
  if (shiftKey) return undefined;
  // Letters and digits by their place, whatever script the keyboard writes.
  switch (code) {
    case 'KeyF':
      return state.target && once(toggleFavorite);
    case 'Digit1':
    case 'Numpad1':
      return state.actualSize;
    case 'Digit0':
    case 'Numpad0':
      return () => zoom.zoom(1);
    case 'Minus':
    case 'NumpadSubtract':
      return () => zoom.zoom(zoom.zoomTarget - 0.5);
  }
  switch (key) {
    case 'Escape':
      return state.immersive ? once(state.toggleImmersive) : undefined;
    case 'F11':
      return once(state.toggleImmersive);
    case 'ArrowLeft':
      return turn(left);
    case 'ArrowRight':
      return turn(-left);
    case 'PageDown':
      return turn(1);
    case 'PageUp':
      return turn(-1);
  }
  return undefined;
}
