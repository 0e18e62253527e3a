import { parseInstant } from '../../base/instant.ts';
import { isInteger, type JsonValue, objectMap } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';

export const catalogProtocol = 'zelvora.catalog.v1';

/** Opens one catalog socket and, until it expires, ties a read over HTTP to the same context. */
export interface CatalogTicket {
  readonly ticket: string;
  /** Entity tags mean something only within the context that gave them. */
  readonly contextRevision: string;
  readonly url: string;
  /** Milliseconds since 1970. */
  readonly expiresAt: number;
}

/** Opening a socket and asking for another ticket both fit into the last 6.5 s of a ticket's life. */
const shortestLifeMs = 6500;
const longestLifeMs = 900_000;

/** The address that gives out tickets; nothing when the shop's settings do not offer this transport. */
export function ticketEndpointOf(config: unknown, shop: Uri): string | undefined {
  const { enabled, schema, protocol, command, operations, ticket_endpoint: path } = objectMap(config);
  const offered =
    enabled === true &&
    schema === 1 &&
    protocol === catalogProtocol &&
    command === 'catalog.read' &&
    includesProducts(operations) &&
    (path === '/app-api/catalog/transport' || path === '/api/catalog/transport');
  return offered ? shop.replace({ path }).toString() : undefined;
}

/** Reads a ticket answer; nothing unless all of it holds. */
export function readCatalogTicket(
  answer: unknown,
  { hosts, identified, now }: { hosts: readonly string[]; identified: boolean; now: number },
): CatalogTicket | undefined {
  const { schema, protocol, operations, ...rest } = objectMap(answer);
  const { actor_kind: actor, context_revision: contextRevision, ticket, url } = rest;
  if (schema !== 1 || protocol !== catalogProtocol || !includesProducts(operations)) return undefined;
  // A guest's answers must never stand in for those of a signed-in shopper.
  if (actor !== 'shopper' && (actor !== 'guest' || identified)) return undefined;
  if (typeof contextRevision !== 'string') return undefined;
  if (typeof ticket !== 'string' || !/^[A-Za-z0-9_-]{16,8192}$/.test(ticket)) return undefined;
  if (typeof url !== 'string' || !isSocketAddress(url, hosts)) return undefined;
  const expiresAt = instantOf(rest.expires_at);
  if (expiresAt === undefined || expiresAt <= now + shortestLifeMs || expiresAt > now + longestLifeMs)
    return undefined;
  return { ticket, contextRevision, url, expiresAt };
}

function includesProducts(operations: JsonValue | undefined): boolean {
  return Array.isArray(operations) && operations.includes('products');
}

function isSocketAddress(text: string, hosts: readonly string[]): boolean {
  const uri = Uri.parse(text);
  return (
    uri?.scheme === 'wss' &&
    hosts.includes(uri.host) &&
    uri.port === 443 &&
    !uri.userInfo &&
    uri.path === '/wordpress-ws' &&
    uri.query === undefined &&
    uri.fragment === undefined
  );
}

/** Seconds since 1970, or a date and time as text. */
function instantOf(value: JsonValue | undefined): number | undefined {
  return isInteger(value) ? value * 1000 : parseInstant(value);
}
