import { swallowClick } from './swallow-click.ts';

interface PointerPress {
  readonly pointerType: string;
  readonly isPrimary: boolean;
  readonly button: number;
}

/**
 * Makes a control act the moment a finger touches it, and only then; mouse, keyboard and screen readers press
 * it as ever: `<button {...onTouchDown(close)}>`. What it opens or uncovers is not pressed by the same touch.
 */
export function onTouchDown(action: () => void): {
  onPointerDown: (event: PointerPress) => void;
  onClick: () => void;
} {
  return {
    onPointerDown: ({ pointerType, isPrimary, button }) => {
      if (pointerType !== 'touch' || !isPrimary || button !== 0) return;
      swallowClick();
      action();
    },
    onClick: action,
  };
}
