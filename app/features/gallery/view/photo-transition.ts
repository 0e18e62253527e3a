import type { RouteTransition, TransitionStage } from '../../../toolkit/pages/stack-route.ts';
import { coveringTransition, standardTransitions } from '../../../toolkit/pages/transitions.ts';

const arrivalMs = 300;
const returnMs = 240;
const easing = 'cubic-bezier(0.2, 0, 0, 1)';

/**
 * A shared element transition: a photo goes from its place on the page to its place in the gallery, and back. It is
 * on its way only while the page can't be seen: else there would be two of it.
 */
export const photoTransition: RouteTransition = {
  enter: (stage) => {
    const { layer } = stage;
    const way = wayToPage(stage);
    if (!way) return change(stage).enter(stage);
    const { photo, translate, scale } = way;
    const offset = [0, 0.25, 1];
    return [
      layer.animate({ opacity: [0, 1, 1], offset }, arrivalMs),
      photo.animate(
        { translate: [translate, translate, '0 0'], scale: [scale, scale, 1], offset, easing },
        arrivalMs,
      ),
      ...controls(layer).map((part) => part.animate({ opacity: [0, 0, 1], offset: [0, 0.4, 1] }, arrivalMs)),
    ];
  },
  leave: (stage) => {
    const { stack, layer } = stage;
    // A finger has pushed it away, and the page is there already.
    if (!inSight(layer, '[data-key=gallery-canvas]', stack)) return [];
    const way = wayToPage(stage);
    if (!way) return change(stage).leave(stage);
    const { photo, translate, scale } = way;
    return [
      layer.animate({ opacity: [1, 1, 0], offset: [0, 0.7, 1] }, returnMs),
      photo.animate(
        { translate: ['0 0', translate, translate], scale: [1, scale, scale], offset: [0, 0.85, 1], easing },
        returnMs,
      ),
      ...controls(layer).map((part) => part.animate({ opacity: [1, 0, 0], offset: [0, 0.3, 1] }, returnMs)),
    ];
  },
};

/** For a photo that is not on the page. */
function change({ stack }: TransitionStage): RouteTransition {
  return stack.clientWidth < 600 ? coveringTransition : standardTransitions.dialog;
}

/** How the photo in view comes to lie exactly over the same one on the page; nothing when that is not there. */
function wayToPage({ stack, layer, below }: TransitionStage) {
  const photo = inSight(layer, '[data-photo]', stack);
  const name = photo && CSS.escape(photo.dataset.photo ?? '');
  const [place] = below.flatMap((page) => inSight(page, `[data-photo="${name}"]`, stack) ?? []);
  const from = photo && drawnArea(photo);
  const to = place && drawnArea(place);
  if (!from || !to) return undefined;
  const scale = to.width / from.width;
  const box = centre(photo.getBoundingClientRect());
  const [start, end] = [centre(from), centre(to)];
  const x = end.x - box.x - scale * (start.x - box.x);
  const y = end.y - box.y - scale * (start.y - box.y);
  return { photo, translate: `${x}px ${y}px`, scale };
}

/** Of photos that stand side by side only one is on the screen. */
function inSight(room: HTMLElement, selector: string, stack: HTMLElement): HTMLElement | undefined {
  const screen = stack.getBoundingClientRect();
  return [...room.querySelectorAll<HTMLElement>(selector)].find((element) => {
    const { x, y } = centre(element.getBoundingClientRect());
    return x > screen.left && x < screen.right && y > screen.top && y < screen.bottom;
  });
}

/** Where the picture itself lies, with what its box cuts off. */
function drawnArea(photo: HTMLElement): DOMRect | undefined {
  const picture = photo.querySelector<HTMLImageElement | HTMLCanvasElement>('img, canvas');
  if (!picture) return undefined;
  const box = picture.getBoundingClientRect();
  const size = picture instanceof HTMLImageElement ? naturalSize(picture) : picture;
  const scales = [box.width / size.width, box.height / size.height];
  const scale = Math[getComputedStyle(picture).objectFit === 'cover' ? 'max' : 'min'](...scales);
  const [width, height] = [size.width * scale, size.height * scale];
  if (!(width > 0 && height > 0 && Number.isFinite(width + height))) return undefined;
  const { x, y } = centre(box);
  return new DOMRect(x - width / 2, y - height / 2, width, height);
}

function naturalSize({ naturalWidth: width, naturalHeight: height }: HTMLImageElement) {
  return { width, height };
}

function centre({ x, y, width, height }: DOMRect) {
  return { x: x + width / 2, y: y + height / 2 };
}

/** What lies over the photo. */
function controls(layer: HTMLElement): readonly Element[] {
  return [...layer.querySelectorAll('[data-key=gallery-canvas] > :not(:first-child)')];
}
