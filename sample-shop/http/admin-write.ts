import type { JsonObject } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { BadRequest, type ShopRequest } from './shop-request.ts';

/** Administering is never answered from a cache. */
export const uncached = { 'cache-control': 'private, no-store' };

export interface AdminWrite {
  readonly id: string;
  /** The state that the writer has seen. */
  readonly revision: string;
  readonly body: JsonObject;
}

/** Reads a write of the back office, which names itself and the state that it starts from. */
export async function readAdminWrite(request: ShopRequest): Promise<AdminWrite> {
  const body = await request.json();
  const id = body.request_id;
  const [, revision] = /^"([^"]+)"$/.exec(request.header('if-match')) ?? [];
  if (!isUuid(id) || request.header('idempotency-key') !== id || revision === undefined)
    throw new BadRequest(400, 'unmarked_write');
  return { id, revision, body };
}
