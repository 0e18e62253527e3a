/*
 * Holds the colors of the gallery card as one fixed set for each brightness, which the card's
 * painter looks up once and uses for its boxes and texts.
 */
import type { Brightness } from '../../design/theme/theme.ts';

interface StockColors {
  readonly fill: string;
  readonly text: string;
}

export interface GalleryCardColors {
  readonly background: string;
  readonly panel: string;
  readonly outline: string;
  /** Behind the photo, which the shop takes on white. */
  readonly well: string;
  readonly text: string;
  readonly secondaryText: string;
  readonly accent: string;
  /**
   * The check mark swaps this pair: its disc takes `text` and its tick takes `fill`.
   */
  readonly inStock: StockColors;
  readonly outOfStock: StockColors;
}

/**
 * The two `text` values also stand as literals in `renderGalleryCard`, which recolors the logo
 * with them, so change both together.
 */
export const galleryCardColors: Readonly<Record<Brightness, GalleryCardColors>> = {
  light: {
    background: '#f2f6fc',
    panel: '#ffffff',
    outline: '#dfe7f1',
    well: '#ffffff',
    text: '#10233f',
    secondaryText: '#62738a',
    accent: '#1769e8',
    inStock: { fill: '#d9f3ea', text: '#09644f' },
    outOfStock: { fill: '#f3e7e5', text: '#833b36' },
  },
  dark: {
    background: '#151d2d',
    panel: '#232c3e',
    outline: '#384256',
    well: '#ffffff',
    text: '#f5f5f7',
    secondaryText: '#c4cddb',
    accent: '#82b4ff',
    inStock: { fill: '#183e38', text: '#b2f3dd' },
    outOfStock: { fill: '#432e35', text: '#ffd3d6' },
  },
};
