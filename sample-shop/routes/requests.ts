/*
 * Puts forms, uploads and requests behind API routes which, except for the list of forms, demand
 * an account first. A file comes in steps: a POST declares its size and hash, PUTs bring it in
 * pieces, and a request submitted later can name it by upload_id. The handlers check the shape of
 * the input and pass the account's id on with each call, while the shop's requests object holds
 * the data.
 */
import { type JsonObject, objectMap, textForm } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

/**
 * The limit for the body of one PUT, 512 KiB.
 */
const largestPiece = 524_288;

/** Boards to be made and parts to be found: the forms, the files, and what has become of the requests. */
export function requestRoutes(shop: Shop): void {
  const { accounts, requests, router } = shop;
  shop.offer(() => ({ capabilities: { native_forms: true } }));

  router.api('GET', '/forms', () => jsonAnswer({ forms: [...requests.forms] }));

  router.api('POST', '/uploads', async (request) => {
    const { accountId } = accounts.require(request);
    const { request_id, form_type, filename, size, sha256 } = await request.json();
    // Only lower-case hex is taken, 64 digits for the 32 bytes of a SHA-256.
    const isKnown = typeof sha256 === 'string' && /^[0-9a-f]{64}$/.test(sha256);
    if (!isKnown || typeof size !== 'number' || !Number.isSafeInteger(size))
      throw new BadRequest(422, 'invalid_upload');
    return jsonAnswer(
      requests.openUpload(accountId, requireUuid(request_id), {
        formType: textForm(form_type),
        filename: textForm(filename),
        size,
        sha256,
      }),
    );
  });

  router.api('GET', '/uploads/:id', (request) => {
    const { accountId } = accounts.require(request);
    return jsonAnswer(requests.upload(accountId, request.params.id ?? ''));
  });

  router.api('PUT', '/uploads/:id', async (request) => {
    const { accountId } = accounts.require(request);
    const id = request.params.id ?? '';
    const bytes = await request.bytes(largestPiece);
    const offset = Number(request.header('upload-offset'));
    const { size } = requests.upload(accountId, id);
    // The range is rebuilt from the offset, the bytes that really came and the declared size, and
    // must equal the header to the letter. 1000 bytes at offset 524288 of a file of 600000 need
    // "bytes 524288-525287/600000".
    const range = `bytes ${offset}-${offset + bytes.length - 1}/${String(size)}`;
    if (request.header('content-range') !== range) throw new BadRequest(400, 'invalid_range');
    return jsonAnswer(requests.addPiece(accountId, id, offset, bytes));
  });

  router.api('DELETE', '/uploads/:id', (request) => {
    const { accountId } = accounts.require(request);
    requests.dropUpload(accountId, request.params.id ?? '');
    return jsonAnswer({});
  });

  router.api('POST', '/requests', async (request) => {
    const { accountId } = accounts.require(request);
    // The id is taken out, so it is not part of the content that is checked and submitted.
    const { request_id, ...content } = await request.json();
    const id = requireUuid(request_id);
    // A request that is already known under this id skips the check of fields and goes straight to
    // submit.
    const missing = requests.find(accountId, id) ? undefined : missingField(requests.forms, content);
    if (missing !== undefined)
      return jsonAnswer({ code: 'invalid_field', message: 'این بخش را تکمیل کنید.', field: missing }, 422);
    // An accepted repeat is answered with 201 as well.
    return jsonAnswer({ request: requests.submit(accountId, id, content) }, 201);
  });

  router.api('GET', '/requests/:id', (request) => {
    const { accountId } = accounts.require(request);
    const found = requests.find(accountId, request.params.id ?? '');
    return found ? jsonAnswer({ request: found }) : refusal(404, 'unknown_request');
  });

  router.api('GET', '/account/requests', (request) => {
    const { accountId } = accounts.require(request);
    const page = pageOf(request);
    const { items, hasMore } = requests.page(accountId, page);
    // next_page is filled in even on the last page, so a client has to go by has_more.
    return jsonAnswer({ items, pagination: { next_page: page + 1, has_more: hasMore } });
  });
}

function requireUuid(value: unknown): string {
  if (!isUuid(value)) throw new BadRequest(400, 'invalid_request_id');
  return value;
}

function pageOf({ query }: ShopRequest): number {
  // No page parameter means page 1. An empty one becomes 0 and is refused, as are 2.5 and words.
  const page = Number(query.get('page') ?? 1);
  if (!Number.isSafeInteger(page) || page < 1) throw new BadRequest(400, 'invalid_page');
  return page;
}

/** The first thing that a request must say and does not. */
function missingField(forms: readonly JsonObject[], content: JsonObject): string | undefined {
  const form = forms.find(({ id }) => id === content.form_type);
  if (form?.revision !== content.schema_revision) return undefined; // refused for that
  const values = objectMap(content.fields);
  // If the form is unknown and no revision was sent, both sides above are undefined and the code
  // gets here; the empty list then reports nothing.
  const fields = (form?.fields ?? []) as JsonObject[];
  // The search follows the form's own order, so the shopper is led to the first gap.
  const missing = fields.find(
    ({ key, required }) => required === true && textForm(values[textForm(key)]) === '',
  );
  if (missing) return textForm(missing.key);
  // The attachment is looked at only when no required field is empty. Only an absent upload_id
  // counts as missing; null does not.
  return objectMap(form?.upload).required === true && content.upload_id === undefined
    ? 'attachment'
    : undefined;
}
