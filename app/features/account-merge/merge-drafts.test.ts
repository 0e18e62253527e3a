/*
 * Runs `MergeDrafts` on a vault that is a plain map, moving drafts from account 7 to account 9.
 * The tests follow the order a merge needs: `stage` writes the plan, `verify` compares it with the
 * store, `apply` makes the copies, and `carryOver` stands in where `apply` refuses. Many checks
 * compare stored texts exactly, since the journal recognises a draft by its text.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { MergeDrafts, type SecureMergeDraftVault } from './merge-drafts.ts';

const operation = '0f8fad5b-d9cb-469f-a165-70867728950e';
/**
 * In the order of the parameters: operation, source, target.
 */
const ids = [operation, 7, 9] as const;

let texts: Map<string, string>;
let drafts: MergeDrafts;
beforeEach(() => {
  texts = new Map();
  const vault: SecureMergeDraftVault = {
    read: async (key) => texts.get(key),
    // A copy, so what a run has read doesn't change under it when it writes.
    readAll: async () => new Map([...texts].sort()),
    write: async (key, text) => void texts.set(key, text),
  };
  // Stands in for the real form check: a request counts as filled when `board_name` differs from
  // the form's `start`. It is asked only if a form is stored; without one, any value counts.
  drafts = new MergeDrafts(vault, ({ start }, { board_name: name }) => name !== start);
});

const put = (key: string, draft: JsonObject) => texts.set(`zelvora.${key}`, JSON.stringify(draft));
const at = (key: string): JsonObject => JSON.parse(texts.get(`zelvora.${key}`) ?? 'null');
/**
 * The server's city is تهران, so an address with that city has nothing unsaved and isn't moved,
 * while any other city makes it a draft.
 */
const address = (owner: number, city: string, more: JsonObject = {}): JsonObject => ({
  owner,
  pending: null,
  working: { city },
  server: { city: 'تهران' },
  ...more,
});
/**
 * At rest and therefore movable: paused, nothing submitted, no `upload_id`. The old ids are there
 * to show that the copy gets new ones.
 */
const request = (more: JsonObject = {}): JsonObject => ({
  owner: 7,
  request_id: 'old',
  state: 'paused',
  values: { board_name: 'ترموستات' },
  attachment: { name: 'a.zip', request_id: 'old file' },
  receipt: null,
  submitted_payload: null,
  ...more,
});
const message = (value: JsonObject, owner = 7): JsonObject => ({ owner, value });

test('unsent work follows the account, and nothing is deleted', async () => {
  put('address-draft.7.billing', address(7, 'رشت'));
  put('address-draft.7.shipping', address(7, 'تهران'));
  put('request-draft.7.pcb', request());
  put('messages.7.new', message({ draft: { body: 'سلام' }, pending: {}, ticket: {} }));
  put('address-draft.9.billing', address(9, 'تهران'));
  put('address-draft.77.billing', address(77, 'رشت'));
  put('address-draft.7.with.dot', address(1, 'رشت'));
  const before = new Map(texts);
  // Billing, request and message. Shipping equals the server's address, `77.` doesn't match the
  // prefix `7.`, and a name with a dot is no draft key; otherwise its owner 1 would make the
  // staging fail.
  expect(await drafts.stage(...ids)).toBe(3);
  await drafts.verify(...ids);
  await drafts.apply(...ids);

  expect(at('address-draft.9.billing')).toEqual(address(9, 'رشت'));
  expect(at('messages.9.new')).toMatchObject({ owner: 9, value: { draft: { body: 'سلام' } } });
  const board = at('request-draft.9.pcb');
  expect(board).toMatchObject({ owner: 9, state: 'editing', values: { board_name: 'ترموستات' } });
  const requestIds = [board.request_id, (board.attachment as JsonObject).request_id];
  // Two new ids, different from each other and from both old ones.
  expect(new Set([...requestIds, 'old', 'old file']).size).toBe(4);
  // Only the target's billing, which held nothing unsaved, may be replaced; the source's own texts
  // stay as they were.
  for (const [key, text] of before) if (!key.endsWith('.9.billing')) expect(texts.get(key)).toBe(text);

  const after = new Map(texts);
  // The second run finds the planned texts in place and writes nothing. The request keeps its ids,
  // as they come from the journal and aren't made again.
  await drafts.apply(...ids);
  expect(texts).toEqual(after);
});

describe('accounts are not merged while', () => {
  const inServices = 'ابتدا نتیجه درخواست یا بارگذاری فایل را در بخش خدمات بررسی کنید.';
  test.each([
    [
      'an address is being saved',
      'address-draft.7.billing',
      address(7, 'رشت', { pending: {} }),
      'ابتدا نتیجه ذخیره نشانی را در بخش نشانی‌ها بررسی کنید.',
    ],
    ['a request is on its way', 'request-draft.7.pcb', request({ submitted_payload: {} }), inServices],
    ['a file is on its way', 'request-draft.7.pcb', request({ attachment: { upload_id: 'u' } }), inServices],
    [
      'a message is on its way, also one of the other account',
      'messages.9.new',
      message({ pending: { id: 1 } }, 9),
      'ابتدا نتیجه ارسال پیام را در مرکز پیام بررسی کنید.',
    ],
    [
      'a reply is not finished',
      'messages.7.thread-5',
      message({ draft: { body: 'x' }, ticket: { id: 5 } }),
      'پیش‌نویس پاسخ دارید؛ ابتدا آن را در مرکز پیام تکمیل کنید.',
    ],
    [
      'an order has no answer',
      'checkout.7',
      { operation: {} },
      'ابتدا نتیجه سفارش قبلی را در سبد خرید بررسی کنید.',
    ],
    [
      'an order of the other account has no answer',
      'checkout.9',
      { operation: {}, billing: {} },
      'ابتدا نتیجه سفارش قبلی را در سبد خرید بررسی کنید.',
    ],
    [
      'a purchase was begun',
      'checkout.9',
      { billing: { city: 'رشت' } },
      'پیش‌نویس تکمیل خرید دارید. ابتدا آن را در سبد خرید بررسی کنید؛ نشانی ذخیره‌شده خودکار جایگزین نخواهد شد.',
    ],
  ])('%s', async (_, key, draft, text) => {
    // For an address even `pending: {}` counts as being on its way, while a message needs a
    // `pending` with something in it. Drafts of account 9 are checked by the same rules, though
    // they aren't moved.
    put(key, draft);
    await expect(drafts.stage(...ids)).rejects.toThrow(text);
  });

  test('both have something in one place', async () => {
    put('address-draft.7.billing', address(7, 'رشت'));
    put('address-draft.9.billing', address(9, 'یزد'));
    await expect(drafts.stage(...ids)).rejects.toThrow('هر دو حساب پیش‌نویس ذخیره‌شده دارند');
  });
});

test('a purchase that was never ordered can be put away', async () => {
  put('checkout.7', { shipping: { city: 'رشت' } });
  // The error carries the owner, which tells whose purchase `discardCheckout` has to put away.
  await expect(drafts.stage(...ids)).rejects.toMatchObject({ owner: 7 });
  await drafts.discardCheckout(7);
  expect(at('checkout.7')).toEqual({});
  expect(await drafts.stage(...ids)).toBe(0);
  put('checkout.7', { operation: { id: 1 } });
  // With an operation on record the call changes nothing, as an order may have been sent.
  await drafts.discardCheckout(7);
  expect(at('checkout.7')).toEqual({ operation: { id: 1 } });
});

test('an order whose business a former version has noted as done stands in nobody’s way', async () => {
  const order = { operation: { operation_id: 'a' }, receipt_seen: true, billing: { city: 'رشت' } };
  put('checkout.7', { ...order, order_settled: true });
  expect(await drafts.stage(...ids)).toBe(0);
  put('checkout.7', order);
  // Needs a new id: under the old one `stage` would find its journal and fail because the drafts
  // have changed, before it looked at the order.
  const staged = drafts.stage(crypto.randomUUID(), 7, 9);
  await expect(staged).rejects.toThrow('ابتدا نتیجه سفارش قبلی را در سبد خرید بررسی کنید.');
});

test('a draft that can’t be read any more stands in nobody’s way', async () => {
  // One text isn't JSON, the other is JSON but no object. Neither counts as a draft, so the one
  // under account 9 may be overwritten.
  texts.set('zelvora.messages.7.new', '{').set('zelvora.address-draft.9.billing', '"x"');
  put('address-draft.7.billing', address(7, 'رشت'));
  expect(await drafts.stage(...ids)).toBe(1);
  await drafts.apply(...ids);
  expect(at('address-draft.9.billing')).toEqual(address(9, 'رشت'));
});

test('a form that was only looked at, and a message that was deleted again, stand in nobody’s way', async () => {
  const looked = { form_type: 'pcb', values: { board_name: '' }, attachment: null };
  put('request-schema.pcb', { start: '' });
  // Filled, since its name differs from the empty `start`; the target's form below equals it and
  // gives way.
  put('request-draft.7.pcb', request({ ...looked, values: { board_name: 'ترموستات' } }));
  put('request-draft.9.pcb', request({ ...looked, owner: 9 }));
  put('messages.7.new', message({ draft: { subject: '', body: '' } }));
  put('messages.9.new', message({ draft: { body: 'سلام' } }, 9));
  // Only the request is copied. The source's message has nothing but empty fields, so the target's
  // message stays.
  expect(await drafts.stage(...ids)).toBe(1);
  await drafts.apply(...ids);
  expect(at('request-draft.9.pcb')).toMatchObject({ owner: 9, values: { board_name: 'ترموستات' } });
  expect(at('messages.9.new')).toMatchObject({ value: { draft: { body: 'سلام' } } });
});

test('a draft that changes before the merge is noticed; after it, it comes along as it is', async () => {
  put('address-draft.7.billing', address(7, 'رشت'));
  put('address-draft.7.shipping', address(7, 'کرج'));
  put('messages.7.new', message({ draft: { body: 'سلام' } }));
  await drafts.stage(...ids);
  // Three kinds of change: a planned source is edited, a free target place is taken, and a draft
  // appears that the plan doesn't know.
  put('address-draft.7.billing', address(7, 'انزلی'));
  put('address-draft.9.shipping', address(9, 'یزد'));
  put('request-draft.7.pcb', request());
  await expect(drafts.verify(...ids)).rejects.toThrow('پیش‌نویس‌ها تغییر کرده‌اند.');
  await expect(drafts.apply(...ids)).rejects.toThrow('پیش‌نویس تازه‌ای در حساب اصلی ذخیره شده است.');
  // `apply` compares the inventories before its first copy, so even the untouched message hasn't
  // been moved.
  expect(texts.has('zelvora.messages.9.new')).toBe(false);

  // Billing goes over with its present text, the message as planned and the request as a new copy.
  // Shipping is skipped, because its place was free at staging and is now taken.
  await drafts.carryOver(...ids);
  expect(at('address-draft.9.billing')).toEqual(address(9, 'انزلی'));
  expect(at('address-draft.9.shipping')).toEqual(address(9, 'یزد'));
  expect(at('messages.9.new')).toMatchObject({ owner: 9 });
  expect(at('request-draft.9.pcb')).toMatchObject({ owner: 9 });
  expect(at('address-draft.7.shipping')).toEqual(address(7, 'کرج'));
  const after = new Map(texts);
  // Each place now differs from the journal's target inventory, so nothing is written again and
  // the request gets no further ids.
  await drafts.carryOver(...ids);
  expect(texts).toEqual(after);
});

test('an interrupted run is finished by the next one', async () => {
  put('address-draft.7.billing', address(7, 'رشت'));
  put('address-draft.7.shipping', address(7, 'کرج'));
  await drafts.stage(...ids);
  // Plays a run that stopped after its first copy. The text must equal the planned one to the
  // letter, key order included, or `apply` would take it for a new draft.
  put('address-draft.9.billing', address(9, 'رشت'));
  await drafts.apply(...ids);
  expect(at('address-draft.9.shipping')).toEqual(address(9, 'کرج'));
});

test('a plan for other accounts is none', async () => {
  // There are no drafts, but a journal with an empty list of copies is written all the same.
  await drafts.stage(...ids);
  await expect(drafts.apply(operation, 7, 10)).rejects.toThrow('Merge draft journal scope mismatch');
  await expect(drafts.apply('0f8fad5b-d9cb-469f-a165-70867728950f', 7, 9)).rejects.toThrow(
    'Missing merge draft',
  );
  await drafts.carryOver(operation, 7, 10); // the accounts are merged, and must be opened all the same
  // The id becomes part of a storage key, so its form is checked before the vault is read.
  await expect(drafts.stage('../x', 7, 9)).rejects.toThrow('Invalid merge operation');
});
