interface Step {
  action: (() => void) | undefined;
}

/** About when a page that was drawn has come to rest. */
const idleMs = 200;

let waiting: Step[] = [];
let frameAsked = false;

/**
 * Runs `action` once the next frame has been drawn, so that everything decided until now is laid out and
 * on the screen. In a hidden page, which draws none, it runs soon. Returns the function that calls it off.
 */
export function afterFrame(action: () => void): () => void {
  const step: Step = { action };
  waiting.push(step);
  if (!frameAsked) askForFrame();
  return () => {
    step.action = undefined;
  };
}

/** Runs `action` when the present task has ended, before anything else happens. */
export function afterTask(action: () => void): void {
  queueMicrotask(action);
}

function askForFrame(): void {
  frameAsked = true;
  if (typeof requestAnimationFrame !== 'function') {
    setTimeout(drawFrame, 0);
    return;
  }
  const frame = requestAnimationFrame(drawn);
  document.addEventListener('visibilitychange', drawn);
  if (document.hidden) setTimeout(drawn, 0);
  let done = false;
  function drawn() {
    if (done) return;
    done = true;
    cancelAnimationFrame(frame);
    document.removeEventListener('visibilitychange', drawn);
    drawFrame();
  }
}

/** Called just before a frame is drawn: a task that is started now finds it drawn. */
function drawFrame(): void {
  const steps = waiting;
  waiting = [];
  frameAsked = false;
  setTimeout(() => {
    for (const step of steps) {
      try {
        step.action?.();
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  }, 0);
}

/**
 * Does something once the page has nothing better to do; where the browser can't tell, a little later. Returns the
 * function that calls it off.
 */
export function whenIdle(action: () => void, options?: IdleRequestOptions): () => void {
  if (typeof requestIdleCallback === 'undefined') {
    const timer = setTimeout(action, idleMs);
    return () => clearTimeout(timer);
  }
  const call = requestIdleCallback(action, options);
  return () => cancelIdleCallback(call);
}
