/*
 * Serves the address book: the whole document, the form for a country, and writes that each leave
 * a receipt under an operation id chosen by the client. All writes run through one helper, which
 * checks the account and the id and turns the receipt into a status; the routes differ just in how
 * they read the body.
 */
import { isJsonObject, type JsonObject, textForm } from '../../app/base/json.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { AddressWrite } from '../state/address-books.ts';
import { bookSchema, ownCountry } from '../state/address-schema.ts';

const book = '/account/addresses';

/** The address book of an account. */
export function addressRoutes(shop: Shop): void {
  const { accounts, addressBooks, router, switches } = shop;
  switches.declare({
    addresses_without_book:
      'There is no address book: an account has a billing and a shipping address (read the bootstrap again)',
    addresses_outcome_open: 'A write of the address book is done, but its receipt does not say so yet',
  });
  shop.offer(() => ({
    capabilities: {
      native_saved_addresses: !switches.take('addresses_without_book'),
      native_address_locations: true,
    },
  }));

  router.api('GET', book, (request) =>
    jsonAnswer(addressBooks.document(accounts.require(request).accountId)),
  );
  router.api('GET', `${book}/schema`, (request) => {
    accounts.require(request);
    // An empty country falls back to the shop's own, as a missing one does.
    const schema = bookSchema(request.query.get('country') || ownCountry);
    return schema ? jsonAnswer(schema) : refusal(422, 'invalid_country', 'فروشگاه به این کشور نمی‌فرستد.');
  });
  router.api('GET', `${book}/operations/:operation`, (request) => {
    const { accountId } = accounts.require(request);
    const receipt = addressBooks.receipt(accountId, request.params.operation ?? '');
    return receipt ? jsonAnswer(receipt) : refusal(404, 'operation_not_found');
  });

  // The read function turns a body into the write to be done, with the :id of the path, or an
  // empty text where the path has none.
  const write = (method: string, path: string, read: (body: JsonObject, id: string) => AddressWrite) =>
    router.api(method, path, async (request: ShopRequest) => {
      const { accountId } = accounts.require(request);
      const body = await request.json();
      const operation = textForm(body.operation_id);
      // Checks length and characters alone: 36 of lower-case hex digits and dashes. Upper case is
      // refused, not converted.
      if (!/^[a-f0-9-]{36}$/.test(operation)) throw new BadRequest(400, 'invalid_operation');
      const receipt = addressBooks.write(accountId, operation, read(body, request.params.id ?? ''));
      // The write has been carried out at this point. Just the reply says open, and the client
      // finds the real status by asking for the operation.
      if (switches.take('addresses_outcome_open')) {
        return jsonAnswer({ ...receipt, operation_status: 'open' }, 202);
      }
      // Any status but accepted becomes 409, with the receipt still as body.
      return jsonAnswer(receipt, receipt.operation_status === 'accepted' ? 200 : 409);
    });
  // Something that isn't an object becomes an empty address, so judging its members is left to the
  // address book.
  const address = (body: JsonObject) => (isJsonObject(body.address) ? body.address : {});
  // A missing base_revision is passed on as null, so the address book is told that the client
  // named no revision.
  write('POST', book, (body) => ({ kind: 'add', base: body.base_revision ?? null, address: address(body) }));
  write('POST', `${book}/defaults`, (body) => ({
    kind: 'defaults',
    base: body.base_revision ?? null,
    billing: body.billing_id ?? null,
    shipping: body.shipping_id ?? null,
  }));
  write('PATCH', `${book}/:id`, (body, id) => ({
    kind: 'change',
    base: body.base_revision ?? null,
    id,
    address: address(body),
  }));
  write('DELETE', `${book}/:id`, (body, id) => ({ kind: 'remove', base: body.base_revision ?? null, id }));
}
