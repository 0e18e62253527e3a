import { useLayoutEffect, useRef } from 'react';
import type { WebView } from '../platform/platform.ts';

/** Where somebody else's page is drawn, as large as its class makes it. */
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
  useLayoutEffect(() => (place.current ? view.show(place.current) : undefined), [view]);
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the page inside takes the name
  return <div ref={place} className={className} aria-label={label} />;
}
