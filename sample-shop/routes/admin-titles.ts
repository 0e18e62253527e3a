/*
 * Lets an administrator read one title and replace it without overwriting a correction made in the
 * meantime. A read gives the title with its revision; a write has to send that revision back, and
 * the catalog changes only if it is still current. Both handlers answer through the same lookup,
 * so a write reports the state after its change.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { readAdminWrite, uncached } from '../http/admin-write.ts';
import { jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/** Administrators correct the title of a product or a model. */
export function adminTitleRoutes({ accounts, answered, catalog, router }: Shop): void {
  const path = '/admin/products/:id/title';
  const titleOf = (id: number): JsonObject => {
    // Product ids are tried first, then model ids; an id that is neither gives 404 on reading and
    // writing alike.
    const title = (catalog.product(id) ?? catalog.models.get(id)?.model)?.name;
    if (title === undefined) throw new BadRequest(404, 'product_not_found');
    return { id, title, revision: catalog.titleRevision(id) };
  };

  router.api('GET', path, (request) => {
    accounts.requireAdministrator(request, 'admin_product_title');
    return jsonAnswer(titleOf(request.id()), 200, uncached);
  });

  router.api('PUT', path, async (request) => {
    const { accountId } = accounts.requireAdministrator(request, 'admin_product_title');
    const { id: requestId, revision, body } = await readAdminWrite(request);
    const id = request.id();
    const { title, expected_revision: expected } = body;
    const isTitle = typeof title === 'string' && title.trim() !== '' && !/[\x00-\x1f\x7f<>]/.test(title);
    // Spreading counts code points, so an emoji that has a length of 2 takes one of the 512
    // places.
    if (!isTitle || [...title].length > 512) throw new BadRequest(422, 'invalid_title');
    const { answer } = answered.once(`title.${accountId}.${id}`, requestId, body, () => {
      const now = titleOf(id).revision;
      // Both copies of the revision must match, and they are compared inside the callback, right
      // before the change, so no other write can come between.
      if (revision !== now || expected !== now) throw new BadRequest(409, 'title_changed');
      catalog.change(id, { name: title });
      return { ...titleOf(id), request_id: requestId };
    });
    return jsonAnswer(answer, 200, uncached);
  });
}
