/** How a product's page makes use of the screen. */
export interface ProductLayout {
  /** Photos and texts side by side. */
  readonly wide: boolean;
  /** Large enough for larger controls. */
  readonly tablet: boolean;
}

/** For a room of that many points, without what the phone's own edges take at the sides. */
export function productLayout(width: number, height: number): ProductLayout {
  const wide = width >= 900 && width > height && height >= 540;
  return { wide, tablet: wide || Math.min(width, height) >= 600 };
}
