/** The shop's banners, one page each. */
export function HomeBanners() {
  return null;
}
