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
  const [state] = useState(() => new SecurePhotoState(security, afterFrame));
  const place = usePlace();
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
