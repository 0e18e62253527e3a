/** The banner that the shop puts first. */
export function HomeHeroBanner() {
  return null;
}
