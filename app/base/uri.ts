const shape = /^(?:([A-Za-z][A-Za-z0-9+.-]*):)?(?:\/\/([^/?#]*))?([^?#]*)(?:\?([^#]*))?(?:#([\s\S]*))?$/;
const authorityShape = /^(?:([^@]*)@)?(\[[0-9A-Fa-f:.]+\]|[^:@[\]]*)(?::([0-9]*))?$/;
const defaultPorts: Readonly<Record<string, number>> = { http: 80, https: 443, ws: 80, wss: 443 };

/**
 * An address read as it is written. The browser's `URL` tidies away backslashes, dot steps and
 * encodings that the shop's rules must see and refuse; here every part keeps its raw text.
 */
export class Uri {
  /** Lower case; empty for a reference without one. */
  readonly scheme: string;
  /** Nothing when there is no "@"; may be the empty text. */
  readonly userInfo: string | undefined;
  /** Lower case; empty when there is no authority. */
  readonly host: string;
  readonly hasAuthority: boolean;
  /** The port as written, nothing when none is. */
  readonly writtenPort: number | undefined;
  /** The path as written, still percent-encoded. */
  readonly path: string;
  /** The query as written; the empty text for a bare "?", nothing without one. */
  readonly query: string | undefined;
  /** The fragment as written; the empty text for a bare "#", nothing without one. */
  readonly fragment: string | undefined;

  private constructor(parts: {
    scheme: string;
    userInfo: string | undefined;
    host: string;
    hasAuthority: boolean;
    port: number | undefined;
    path: string;
    query: string | undefined;
    fragment: string | undefined;
  }) {
    this.scheme = parts.scheme;
    this.userInfo = parts.userInfo;
    this.host = parts.host;
    this.hasAuthority = parts.hasAuthority;
    this.writtenPort = parts.port;
    this.path = parts.path;
    this.query = parts.query;
    this.fragment = parts.fragment;
  }

  /** Reads an address or a reference to one; nothing when it has no such form. */
  static parse(text: string): Uri | undefined {
    const match = shape.exec(text);
    if (!match) return undefined;
    const [, scheme = '', authority, path = '', query, fragment] = match;
    let userInfo: string | undefined;
    let host = '';
    let port: number | undefined;
    if (authority !== undefined) {
      const parts = authorityShape.exec(authority);
      if (!parts) return undefined;
      userInfo = parts[1];
      host = (parts[2] ?? '').toLowerCase();
      if (/[\s\\%]/.test(host)) return undefined;
      if (parts[3]) {
        port = Number(parts[3]);
        if (port > 65535) return undefined;
      }
    }
    // Without a scheme a first segment with a colon would itself read as one.
    if (!scheme && authority === undefined && /^[^/]*:/.test(path)) return undefined;
    return new Uri({
      scheme: scheme.toLowerCase(),
      userInfo,
      host,
      hasAuthority: authority !== undefined,
      port,
      path,
      query,
      fragment,
    });
  }

  /** An https address of a host, from parts that are already encoded. */
  static https(host: string, path: string, query?: string): Uri {
    return new Uri({
      scheme: 'https',
      userInfo: undefined,
      host,
      hasAuthority: true,
      port: undefined,
      path,
      query,
      fragment: undefined,
    });
  }

  /** The port in use: the written one or the scheme's own; 0 when neither is known. */
  get port(): number {
    return this.writtenPort ?? defaultPorts[this.scheme] ?? 0;
  }

  /** The decoded segments of the path, without its leading slash; nothing when an escape is not valid UTF-8. */
  get pathSegments(): readonly string[] | undefined {
    const path = this.path.startsWith('/') ? this.path.slice(1) : this.path;
    if (path === '') return [];
    const segments = path.split('/').map(decodeComponent);
    return segments.includes(undefined) ? undefined : (segments as string[]);
  }

  /** Every query key with all its values, decoded, in written order; nothing when an escape is not valid UTF-8. */
  get queryValues(): ReadonlyMap<string, readonly string[]> | undefined {
    const values = new Map<string, string[]>();
    for (const pair of (this.query ?? '').split('&')) {
      if (pair === '') continue;
      const split = pair.indexOf('=');
      const key = decodeComponent((split < 0 ? pair : pair.slice(0, split)).replaceAll('+', ' '));
      const value = decodeComponent((split < 0 ? '' : pair.slice(split + 1)).replaceAll('+', ' '));
      if (key === undefined || value === undefined) return undefined;
      const known = values.get(key);
      if (known) known.push(value);
      else values.set(key, [value]);
    }
    return values;
  }

  /** The same address with some parts changed; `null` takes a part away. */
  replace(parts: { path?: string; query?: string | null; fragment?: string | null }): Uri {
    return new Uri({
      scheme: this.scheme,
      userInfo: this.userInfo,
      host: this.host,
      hasAuthority: this.hasAuthority,
      port: this.writtenPort,
      path: parts.path ?? this.path,
      query: parts.query === null ? undefined : (parts.query ?? this.query),
      fragment: parts.fragment === null ? undefined : (parts.fragment ?? this.fragment),
    });
  }

  /** Where a reference leads that stands on the page of this address. */
  resolve(reference: Uri): Uri {
    const { scheme, hasAuthority, path, query, fragment } = reference;
    if (scheme !== '') return reference.replace({ path: withoutDots(path) });
    if (hasAuthority) return new Uri({ ...partsOf(reference), scheme: this.scheme, path: withoutDots(path) });
    const isHere = path === '';
    const folder = this.hasAuthority && this.path === '' ? '/' : this.path.replace(/[^/]*$/, '');
    return this.replace({
      path: isHere ? this.path : withoutDots(path.startsWith('/') ? path : folder + path),
      query: query ?? (isHere ? (this.query ?? null) : null),
      fragment: fragment ?? null,
    });
  }

  /** The text form: scheme and host in lower case, the scheme's own port left out, the rest as written. */
  toString(): string {
    const port =
      this.writtenPort === undefined || this.writtenPort === defaultPorts[this.scheme]
        ? ''
        : `:${this.writtenPort}`;
    return [
      this.scheme && `${this.scheme}:`,
      this.hasAuthority
        ? `//${this.userInfo === undefined ? '' : `${this.userInfo}@`}${this.host}${port}`
        : '',
      this.path,
      this.query === undefined ? '' : `?${this.query}`,
      this.fragment === undefined ? '' : `#${this.fragment}`,
    ].join('');
  }
}

function partsOf(uri: Uri) {
  return { ...uri, port: uri.writtenPort };
}

/** The path with its steps "." and ".." taken. */
function withoutDots(path: string): string {
  if (!path.includes('.')) return path;
  const taken: string[] = [];
  const steps = path.split('/');
  for (const [place, step] of steps.entries()) {
    const isLast = place === steps.length - 1;
    if (step === '..' && taken.length > 1) taken.pop();
    if (step !== '.' && step !== '..') taken.push(step);
    else if (isLast) taken.push('');
  }
  return taken.join('/');
}

/** Decodes escapes; a "%" that begins no escape stands for itself, broken UTF-8 gives nothing. */
export function decodeComponent(text: string): string | undefined {
  if (!text.includes('%')) return text;
  try {
    return decodeURIComponent(text.replace(/%(?![0-9A-Fa-f]{2})/g, '%25'));
  } catch {
    return undefined; // not UTF-8: the caller refuses the address
  }
}

/** Escapes what a path cannot hold; slashes and marks that mean nothing in a path stay. */
export function encodePath(path: string): string {
  return encodeURI(path.toWellFormed()).replace(/[?#]/g, encodeURIComponent);
}

/** Writes a query as forms do: a space becomes "+", the order stays. */
export function encodeQuery(pairs: Iterable<readonly [string, string]>): string {
  const encode = (text: string) =>
    encodeURIComponent(text.toWellFormed())
      .replace(/[!'()*]/g, (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`)
      .replaceAll('%20', '+');
  return [...pairs].map(([key, value]) => `${encode(key)}=${encode(value)}`).join('&');
}
