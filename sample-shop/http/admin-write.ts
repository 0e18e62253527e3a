import type { JsonObject } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { BadRequest, type ShopRequest } from './shop-request.ts';

/** Cache headers of all answers to administrators. */
export const uncached = { 'cache-control': 'private, no-store' };

export interface AdminWrite {
  readonly id: string;
  /** The state that the writer has seen. */
  readonly revision: string;
  readonly body: JsonObject;
}

/** Reads an administrator's write, with its idempotency key and, for optimistic locking, the revision it starts from. */
export async function readAdminWrite(request: ShopRequest): Promise<AdminWrite> {
  const body = await request.json();
  const id = body.request_id;
  const [, revision] = /^"([^"]+)"$/.exec(request.header('if-match')) ?? [];
  if (!isUuid(id) || request.header('idempotency-key') !== id || revision === undefined)
    throw new BadRequest(400, 'unmarked_write');
  return { id, revision, body };
}
