import { useLayoutEffect, useRef } from 'react';
import type { WebView } from '../platform/platform.ts';

/** So long no finger has touched the screen when somebody else's page comes onto it. */
const restMs = 600;

/** Frame for somebody else's web page, as large as its class makes it. */
export function WebViewPlace({
  view,
  label,
  className,
}: {
  view: WebView;
  label: string;
  className: string | undefined;
}) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? showAtRest(view, place.current) : undefined), [view]);
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the page inside takes the name
  return <div ref={place} className={className} aria-label={label} />;
}

/** What is tapped in there nobody here can judge: an impatient finger would pay on a page that it has not seen. */
function showAtRest(view: WebView, place: HTMLElement): () => void {
  let timer = 0;
  let hide: (() => void) | undefined;
  const stop = new AbortController();
  const wait = () => {
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      stop.abort();
      hide = view.show(place);
    }, restMs);
  };
  window.addEventListener('pointerdown', wait, { capture: true, signal: stop.signal });
  wait();
  return () => {
    stop.abort();
    clearTimeout(timer);
    hide?.();
  };
}
