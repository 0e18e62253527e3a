/*
 * An object that is touched as a whole and has controls of its own, as a tile does: its content takes the
 * clicks, and one button inside stands for the object, for the keyboard and for screen readers.
 */

/** Give these to the button that stands for the object. */
export const objectButton = { 'data-object': '' } as const;

/** Give these to the element around the object, which then does what its button stands for. */
export function objectArea(onPress: () => void) {
  return {
    onClick: (event: Pick<Event, 'target' | 'currentTarget'>) => {
      if (meansObject(event)) onPress();
    },
  };
}

const controls = 'a, button, input, label, select, textarea, [role="button"]';

/** Whether an event inside an object means the object, and not one of the controls on it. */
export function meansObject({ target, currentTarget }: Pick<Event, 'target' | 'currentTarget'>): boolean {
  if (!(target instanceof Element) || !(currentTarget instanceof Element)) return false;
  if (!currentTarget.contains(target)) return false; // drawn elsewhere, as dialogs are
  const control = target.closest(controls);
  return !control || !currentTarget.contains(control) || control.matches('[data-object]');
}
