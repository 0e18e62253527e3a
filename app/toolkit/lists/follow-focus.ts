/**
 * `onFocus` of what scrolls sideways: shows a control that a key has led to as a whole. The browser itself is content
 * with a part of it.
 */
export function followFocus({ target }: { readonly target: Element }): void {
  if (target.matches(':focus-visible')) target.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}
