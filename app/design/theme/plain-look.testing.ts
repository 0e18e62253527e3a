import type { PageLook } from './page-look.ts';

/** Of a page that is not drawn. */
export const plainLook: PageLook = {
  brightness: 'light',
  surface: 0,
  onSurface: 0,
  primary: 0,
  onPrimary: 0,
  reducedMotion: false,
};
