/** The shop's stories, a close look at one product each. */
export function HomeStories() {
  return null;
}
