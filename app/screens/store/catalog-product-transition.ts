import type { RouteTransition, TransitionStage } from '../../toolkit/pages/stack-route.ts';
import { fadeBelow } from '../../toolkit/pages/transitions.ts';
import type { CatalogReturn } from './catalog-return.ts';

const arrivalMs = 280;
const leavingMs = 310;
const tileRadius = 18;

/** Container transform of a product page opened from a list: it comes forward, and shrinks back into its product's tile. */
export function catalogProductTransition(origin: CatalogReturn): RouteTransition {
  return {
    enter: (stage) => [
      stage.layer.animate(
        { opacity: [0, 1], scale: [0.97, 1] },
        { duration: arrivalMs, easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)' },
      ),
      ...fadeBelow(stage, arrivalMs, 0.2),
    ],
    leave: ({ stack, layer }: TransitionStage) => {
      const screen = stack.getBoundingClientRect();
      const tile = visiblePart(origin.bounds(), screen);
      if (!tile) return [...shrink(layer, 0.94, 0, 0), layer.animate({ opacity: [1, 0] }, leavingMs)];
      const scale = Math.max(0.05, Math.min(1, tile.width / screen.width, tile.height / screen.height));
      const x = tile.x + tile.width / 2 - (screen.x + screen.width / 2);
      const y = tile.y + tile.height / 2 - (screen.y + screen.height / 2);
      const fade = { duration: leavingMs * 0.52, delay: leavingMs * 0.48, easing: 'ease-in' };
      return [...shrink(layer, scale, x, y), layer.animate({ opacity: [1, 0] }, fade)];
    },
  };
}

/** Along Material's emphasized curve, which is made of two pieces that meet at two fifths of the way. */
function shrink(layer: HTMLElement, last: number, x: number, y: number): Animation[] {
  const at = (part: number) => {
    const scale = 1 - (1 - last) * part;
    return {
      translate: `${x * part}px ${y * part}px`,
      scale,
      clipPath: `inset(0 round ${(tileRadius * part) / scale}px)`,
    };
  };
  return [
    layer.animate(
      [
        { ...at(0), easing: 'cubic-bezier(0.3, 0, 0.8, 0.15)' },
        { ...at(0.4), offset: 1 / 6, easing: 'cubic-bezier(0.05, 0.7, 0.1, 1)' },
        at(1),
      ],
      leavingMs,
    ),
  ];
}

function visiblePart(tile: DOMRect | undefined, screen: DOMRect): DOMRect | undefined {
  if (!tile) return undefined;
  const left = Math.max(tile.left, screen.left);
  const top = Math.max(tile.top, screen.top);
  const width = Math.min(tile.right, screen.right) - left;
  const height = Math.min(tile.bottom, screen.bottom) - top;
  return width > 0 && height > 0 ? new DOMRect(left, top, width, height) : undefined;
}
