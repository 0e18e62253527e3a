import { hex } from '../base/random.ts';

/** What a page knows of its host beyond this run of it. */
export interface HostAcquaintance {
  /** Where a host shows that it is the one that served the page. */
  readonly path: string;
  /** Known to the page and its host alone; neither ever sends it. */
  readonly secret: string;
}

/**
 * Finds where a restarted host serves the page now, by challenge and response: another program may have taken its port,
 * and must learn nothing that lets it in later. Gives nothing when nobody answers, or somebody else.
 */
export async function findHost(
  { path, secret }: HostAcquaintance,
  origin: string,
): Promise<string | undefined> {
  const { port } = new URL(origin);
  const question = hex(crypto.getRandomValues(new Uint8Array(16)));
  try {
    const answer = await fetch(`${origin}${path}?${question}`, { credentials: 'omit', cache: 'no-store' });
    const { run, proof } = (await answer.json()) as { run?: unknown; proof?: unknown };
    if (typeof run !== 'string' || proof !== (await seal(secret, 'host', port, question, run)))
      return undefined;
    const name = (await seal(secret, 'name', run)).slice(0, 32);
    const place = (await seal(secret, 'place', run)).slice(0, 32);
    return `http://${name}.localhost:${port}/${place}/?key=${await seal(secret, 'key', run)}`;
  } catch {
    return undefined; // nobody is there yet
  }
}

/**
 * Reloads the page as soon as a restarted host answers, since that knows nothing of this one. A hidden window waits
 * until it is seen, lest it take over from the one in use.
 */
export async function returnToHost(host: HostAcquaintance): Promise<void> {
  // What the page still asks for may be answered by whoever has taken the host's place: no code comes from there.
  const rule = document.createElement('meta');
  rule.httpEquiv = 'Content-Security-Policy';
  rule.content = "script-src 'none'";
  document.head.append(rule);
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const address = document.hidden ? undefined : await findHost(host, location.origin);
    if (address === undefined) continue;
    const { pathname, hash } = location;
    const page = pathname.slice(pathname.lastIndexOf('/') + 1);
    location.replace(address.replace('?', `${page}?`) + hash);
    return;
  }
}

async function seal(secret: string, ...parts: readonly string[]): Promise<string> {
  const algorithm = { name: 'HMAC', hash: 'SHA-256' };
  const text = new TextEncoder();
  const key = await crypto.subtle.importKey('raw', text.encode(secret), algorithm, false, ['sign']);
  return hex(new Uint8Array(await crypto.subtle.sign('HMAC', key, text.encode(parts.join('\n')))));
}
