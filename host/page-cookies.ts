/** Cookie jar of one foreign page. Browsers keep none for frames, so the host does, as long as the page is open. */
export class PageCookies {
  /** By the host or domain for which they hold. */
  private readonly _byDomain = new Map<string, Map<string, string>>();

  keep(url: string, headers: readonly string[]): void {
    const { hostname: host } = new URL(url);
    for (const header of headers) {
      const [pair = '', ...attributes] = header.split(/;\s*/);
      const read = (name: string) =>
        attributes
          .find((attribute) => attribute.toLowerCase().startsWith(`${name}=`))
          ?.slice(name.length + 1);
      const domain = read('domain')?.replace(/^\./, '').toLowerCase() || host;
      if (!covers(domain, host)) continue;
      const cookies = this._byDomain.get(domain) ?? new Map<string, string>();
      this._byDomain.set(domain, cookies);
      const [name = ''] = pair.split('=');
      const isOver = Number(read('max-age') ?? 1) <= 0 || Date.parse(read('expires') ?? '') < Date.now();
      if (isOver) cookies.delete(name);
      else cookies.set(name, pair);
    }
  }

  /** What goes into the "Cookie" header of a request that a document makes; a third party gets nothing. */
  of(url: string, document: string): string {
    const { hostname: host } = new URL(url);
    if (host !== new URL(document).hostname) return '';
    return [...this._byDomain]
      .flatMap(([domain, cookies]) => (covers(domain, host) ? [...cookies.values()] : []))
      .join('; ');
  }
}

function covers(domain: string, host: string): boolean {
  return host === domain || (domain.includes('.') && host.endsWith(`.${domain}`));
}
