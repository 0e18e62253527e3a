/** The one place that decides under which address the application asks for a catalog picture: the shop's own. */
export function catalogMediaUrl(url: string): string {
  return url;
}
