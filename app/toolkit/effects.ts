import { options } from 'preact';
import { afterFrame } from './frames.ts';

let hasDrawn = false;
afterFrame(() => {
  hasDrawn = true;
});

// What a view does once it is drawn must not hold up the first frame, and comes behind it. From then on it comes at
// once, as with React, so that nothing slips in between a view and its readiness.
options.requestAnimationFrame = (run) => {
  if (hasDrawn) queueMicrotask(run);
  else afterFrame(run);
};
