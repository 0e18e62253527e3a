import type { RouteKind, RouteTransition, TransitionStage } from './stack-route.ts';

// Material's emphasized curves: things arrive gently and leave quickly.
const arriving = 'cubic-bezier(0.05, 0.7, 0.1, 1)';
const leaving = 'cubic-bezier(0.3, 0, 0.8, 0.15)';

/** A new page is opaque, and the old one gone, after so much of the way. */
const changed = 0.36;
const arrivalMs = 280;
const coveringMs = 200;

/**
 * A new page comes from where reading leads. The old one gives way a little, and fades meanwhile: else a strip of it
 * would stand beside the new one. Each part lasts as long as the others, to go back with them.
 */
const page: RouteTransition = {
  enter: (stage) => [
    stage.layer.animate({ opacity: [0, 1, 1], offset: [0, changed, 1] }, arrivalMs),
    stage.layer.animate(
      { translate: [`${towardsEnd(stage, 20)}%`, '0'] },
      { duration: arrivalMs, easing: arriving },
    ),
    ...moveBelow(stage, ['0', `${towardsEnd(stage, -6)}%`], { duration: arrivalMs, easing: arriving }),
    ...fadeBelow(stage, arrivalMs, changed),
  ],
  leave: (stage) => [
    stage.layer.animate({ opacity: [1, 1, 0] }, 180),
    stage.layer.animate(
      { translate: ['0', `${towardsEnd(stage, 20)}%`] },
      { duration: 180, easing: 'ease-in' },
    ),
    ...moveBelow(stage, [`${towardsEnd(stage, -6)}%`, '0'], { duration: 180, easing: 'ease-out' }),
    ...stage.below.map((layer) => layer.animate({ opacity: [0, 0, 1] }, 180)),
  ],
};

const dialog: RouteTransition = {
  enter: ({ layer }) => [
    ...part(layer, 'scrim', { opacity: [0, 1] }, { duration: 150 }),
    ...part(layer, 'surface', { opacity: [0, 1] }, { duration: 120 }),
    ...part(layer, 'surface', { scale: [0.92, 1] }, { duration: 220, easing: arriving }),
  ],
  leave: ({ layer }) => [
    ...part(layer, 'scrim', { opacity: 0 }, { duration: 120 }),
    ...part(layer, 'surface', { opacity: 0 }, { duration: 100 }),
  ],
};

/** A sheet leaves from wherever the finger has left it. */
const sheet: RouteTransition = {
  enter: (stage) => [
    ...part(stage.layer, 'scrim', { opacity: [0, 1] }, { duration: 200 }),
    ...part(
      stage.layer,
      'surface',
      { translate: [outside(stage), '0'] },
      { duration: 320, easing: arriving },
    ),
  ],
  leave: (stage) => [
    ...part(stage.layer, 'scrim', { opacity: 0 }, { duration: 180 }),
    ...part(stage.layer, 'surface', { translate: outside(stage) }, { duration: 200, easing: leaving }),
  ],
};

const menu: RouteTransition = {
  enter: ({ layer }) => [
    ...part(layer, 'surface', { opacity: [0, 1] }, { duration: 80 }),
    ...part(layer, 'surface', { scale: [0.85, 1] }, { duration: 140, easing: arriving }),
  ],
  leave: ({ layer }) => part(layer, 'surface', { opacity: 0 }, { duration: 75 }),
};

export const standardTransitions: Readonly<Record<RouteKind, RouteTransition>> = {
  page,
  dialog,
  sheet,
  menu,
};

/** For what leaves nothing of the page to see: the one is gone before the other can be read. */
export const coveringTransition: RouteTransition = {
  enter: (stage) => [
    stage.layer.animate({ opacity: [0, 0, 1], offset: [0, 0.3, 1] }, coveringMs),
    ...fadeBelow(stage, coveringMs, 0.4),
  ],
  leave: ({ layer, below }) => [
    layer.animate({ opacity: [1, 0, 0], offset: [0, 0.4, 1] }, coveringMs),
    ...below.map((page) => page.animate({ opacity: [0, 0, 1], offset: [0, 0.3, 1] }, coveringMs)),
  ],
};

/** A distance in the direction in which the text runs, as a horizontal one. */
function towardsEnd({ rightToLeft }: TransitionStage, distance: number): number {
  return rightToLeft ? -distance : distance;
}

function moveBelow(
  { below }: TransitionStage,
  translate: string[],
  timing: KeyframeAnimationOptions,
): Animation[] {
  return below.map((layer) => layer.animate({ translate }, timing));
}

/** Takes away what lay there before, in a part of the time, so that its words are not read through the new ones. */
export function fadeBelow({ below }: TransitionStage, duration: number, within: number): Animation[] {
  return below.map((layer) => layer.animate({ opacity: [1, 0, 0], offset: [0, within, 1] }, duration));
}

/** Where a sheet waits outside its edge. */
function outside(stage: TransitionStage): string {
  const edge = stage.layer.querySelector<HTMLElement>('[data-part=surface]')?.dataset.edge;
  return edge === 'start' ? `${towardsEnd(stage, -100)}% 0` : '0 100%';
}

function part(
  layer: HTMLElement,
  name: 'scrim' | 'surface',
  keyframes: PropertyIndexedKeyframes,
  timing: KeyframeAnimationOptions,
): Animation[] {
  const element = layer.querySelector(`[data-part=${name}]`);
  return element ? [element.animate(keyframes, timing)] : [];
}
