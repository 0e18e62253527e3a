import { createContext, type ReactNode, use, useMemo } from 'react';
import { type Clock, systemClock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import type { Channels } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { ImageSource } from './loading/image-layer.ts';
import type { ImageServices } from './loading/image-state.ts';
import { PhotoSecurity } from './protection/photo-security.ts';

export interface PhotoServices extends ImageServices {
  readonly security: PhotoSecurity;
}

const PhotoContext = createContext<PhotoServices | undefined>(undefined);

/** Lends the shop's pictures, and the phone's protection of them, to every photo inside. */
export function ZvPhotoScope({
  images,
  channels,
  clock = systemClock,
  children,
}: {
  /** The application's one `PublicImages`. */
  images: ImageSource;
  channels: Pick<Channels, 'invoke'>;
  clock?: Clock;
  children: ReactNode;
}) {
  const services = useMemo(
    () => ({ images, clock, afterFrame, security: new PhotoSecurity(channels, clock) }),
    [images, channels, clock],
  );
  return <PhotoContext value={services}>{children}</PhotoContext>;
}

export function usePhotoServices(): PhotoServices {
  const services = use(PhotoContext);
  if (!services) throw new StateError('No ZvPhotoScope around this photo');
  return services;
}
