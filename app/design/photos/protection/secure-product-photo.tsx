import { type ReactNode, useLayoutEffect, useState } from 'react';
import { PlaceScope, usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { usePhotoServices } from '../photo-scope.tsx';
import { SecurePhotoState } from './secure-photo-state.ts';

/**
 * Shows its content only while the phone keeps the window from being captured; until then, `placeholder`.
 * Without `enabled` the content is shown as it is.
 */
export function SecureProductPhoto({
  enabled,
  placeholder,
  className,
  children,
}: {
  enabled: boolean;
  placeholder: ReactNode;
  className?: string | undefined;
  children: ReactNode;
}) {
  const { security, afterFrame } = usePhotoServices();
  const place = usePlace();
  const [state] = useState(() => {
    const created = new SecurePhotoState(security, afterFrame);
    // The phone can answer while the page is still being drawn.
    created.update(enabled, place);
    afterFrame(() => created.hasListeners || created.retire());
    return created;
  });
  useListenable(state);
  useLayoutEffect(() => state.update(enabled, place));
  useLayoutEffect(() => () => state.retire(), [state]);

  if (enabled && state.token === undefined) return placeholder;
  return (
    <PlaceScope offstage={enabled && !state.isGranted} className={className}>
      {children}
    </PlaceScope>
  );
}
