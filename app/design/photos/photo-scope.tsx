/*
 * Hands one set of photo services down the React tree. ZvPhotoScope joins its props with a
 * PhotoSecurity of its own making, and usePhotoServices reads the set from the context, so photos
 * in one scope share one record of protected tokens.
 */
import { createContext, type ReactNode, use, useMemo } from 'react';
import type { Listenable } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import type { Channels } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { ImageSource } from './loading/image-layer.ts';
import type { ImageServices } from './loading/image-state.ts';
import { PhotoSecurity } from './protection/photo-security.ts';

export interface PhotoServices extends ImageServices {
  readonly security: PhotoSecurity;
  /** Gives notice when the network is back. */
  readonly reconnect: Listenable | undefined;
}

const PhotoContext = createContext<PhotoServices | undefined>(undefined);

/** The provider of the shop's pictures, and of the phone's protection of them, for every photo inside. */
export function ZvPhotoScope({
  images,
  channels,
  clock = systemClock,
  reconnect,
  children,
}: {
  /** The application's one `PublicImages`. */
  images: ImageSource;
  channels: Pick<Channels, 'invoke'>;
  clock?: Clock;
  reconnect?: Listenable;
  children: ReactNode;
}) {
  // Keeps the same PhotoSecurity over renders. A new one starts without tokens, so each prop
  // should keep its identity.
  const services = useMemo(
    () => ({ images, clock, afterFrame, security: new PhotoSecurity(channels, clock), reconnect }),
    [images, channels, clock, reconnect],
  );
  return <PhotoContext value={services}>{children}</PhotoContext>;
}

export function usePhotoServices(): PhotoServices {
  const services = use(PhotoContext);
  // The context's default is undefined, so a photo outside a scope fails here and not later at
  // some service.
  if (!services) throw new StateError('No ZvPhotoScope around this photo');
  return services;
}
