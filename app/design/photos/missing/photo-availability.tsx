import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';

/** Stands where a photo is not available for now, and asks the shop until it is. That is rare. */
export const ZvPhotoAvailability = lazyScreen(
  async () => (await import('./photo-availability-card.tsx')).ZvPhotoAvailability,
);
