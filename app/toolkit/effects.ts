import { options } from 'preact';
import { afterFrame } from './frames.ts';

let hasDrawn = false;

// What a view does once it is drawn must not hold up the first frame with a view in it, and comes behind that. From
// then on it comes at once, as with React, so that nothing slips in between a view and its readiness.
options.requestAnimationFrame = (run) => {
  if (hasDrawn) {
    queueMicrotask(run);
    return;
  }
  afterFrame(() => {
    hasDrawn = true;
    run();
  });
};
