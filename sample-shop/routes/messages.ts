/*
 * Serves a signed-in shopper's conversations with the support: the form's schema, a paged list,
 * single threads, and the writes that create, answer, close or reopen. Writes go through write(),
 * which checks the session, the operation id and the texts in this order before it calls
 * support.write. The client picks the operation id and can later ask for its outcome, which tells
 * it what became of a message that was answered with "processing". Both ways end in receiptAnswer,
 * so their status codes agree.
 */
import { isJsonObject, type JsonObject, textForm } from '../../app/base/json.ts';
import { type Answer, jsonAnswer, refusal } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import type { SupportWrite } from '../state/support.ts';

/**
 * Counted as JavaScript's length, in UTF-16 units. The form and issuesOf share it, so that a
 * client which keeps to the schema is not refused for length.
 */
const longestBody = 4000;

const topics = [
  { value: 'order', label: 'پیگیری سفارش' },
  { value: 'technical', label: 'راهنمایی فنی دربارهٔ قطعه یا ماژولی که خریده‌ام یا می‌خواهم بخرم' },
  { value: 'return', label: 'بازگشت کالا و ضمانت' },
  { value: 'other', label: 'موضوع دیگر' },
];

const statuses = [
  { value: 'open', label: 'در انتظار پاسخ' },
  { value: 'answered', label: 'پاسخ داده شد' },
  { value: 'closed', label: 'بسته' },
];

/**
 * The form that clients show. issuesOf checks the subject, the topic and the body; the other
 * fields travel on to support.write as they came.
 */
const fields: JsonObject[] = [
  { key: 'subject', label: 'موضوع', type: 'text', required: true, max_length: 120 },
  { key: 'topic', label: 'بخش', type: 'select', required: true, options: topics, default: 'order' },
  { key: 'order_number', label: 'شماره سفارش', type: 'number', min: 1 },
  { key: 'call_back', label: 'اگر لازم بود با من تماس بگیرید', type: 'checkbox' },
  { key: 'body', label: 'متن پیام', type: 'textarea', required: true, max_length: longestBody },
];

/** The conversations of signed-in shoppers with the support. */
export function messageRoutes(shop: Shop): void {
  const { accounts, router, support, switches } = shop;
  shop.offer(() => ({ capabilities: { native_messages: true } }));
  switches.declare({
    'no-new-conversations': 'the support takes no new questions',
    'undecided-messages': 'what becomes of a message is still open',
  });

  router.api('GET', '/account/messages/schema', (request) => {
    accounts.require(request);
    // Asked once and kept, so that can_create and blocker agree within an answer. Spreading false
    // adds no key, so blocker is there only while the switch holds.
    const isClosed = switches.take('no-new-conversations');
    return jsonAnswer({
      can_create: !isClosed,
      ...(isClosed && { blocker: 'پشتیبانی امروز پیام تازه نمی‌پذیرد. گفت‌وگوهای باز ادامه دارند.' }),
      fields,
      statuses,
    });
  });

  router.api('GET', '/account/messages', (request) => {
    const { accountId } = accounts.require(request);
    const page = Number(request.query.get('page') ?? 1);
    // Number makes NaN of "x", 0 of an empty text and 1.5 of "1.5"; all three are refused here.
    if (!Number.isSafeInteger(page) || page < 1) throw new BadRequest(400, 'invalid_page');
    const { items, hasMore } = support.page(accountId, page, request.query.get('search') ?? '');
    return jsonAnswer({ items, pagination: { has_more: hasMore } });
  });

  router.api('GET', '/account/messages/operations/:operation', (request) => {
    const { accountId } = accounts.require(request);
    const receipt = support.outcome(accountId, request.params.operation ?? '');
    return receipt ? receiptAnswer(receipt) : refusal(404, 'unknown_operation');
  });

  router.api('GET', '/account/messages/:id', (request) => {
    const { accountId } = accounts.require(request);
    const before = request.query.get('before_id');
    // Number(null) would be 0, a real number, so an absent before_id is passed on as undefined
    // instead.
    const thread = support.thread(accountId, request.id(), before === null ? undefined : Number(before));
    return thread ? jsonAnswer(thread) : refusal(404, 'conversation_not_found', 'این گفت‌وگو پیدا نشد.');
  });

  // The route's read function turns the body into a SupportWrite. It runs last, only when the body
  // has no issues, so it need not check the texts again.
  const write = async (request: ShopRequest, read: (body: JsonObject) => SupportWrite): Promise<Answer> => {
    const { accountId } = accounts.require(request);
    const body = await request.json();
    const { operation_id: id } = body;
    // The form of a UUID's text in lower case; capital letters are refused.
    if (typeof id !== 'string' || !/^[0-9a-f-]{36}$/.test(id)) throw new BadRequest(400, 'invalid_operation');
    const issues = issuesOf(body, request);
    if (issues.length > 0) {
      const message = 'پیام ثبت نشد. اطلاعات را بررسی کنید.';
      return jsonAnswer({ operation_id: id, operation_status: 'rejected', message, issues }, 422);
    }
    return receiptAnswer(support.write(accountId, id, read(body)));
  };
  const receiptAnswer = (receipt: JsonObject): Answer => {
    const { operation_id: id = null, operation_status: status } = receipt;
    // By now the write has been handed to support, so only the answer is held back. Asking for the
    // operation later goes through here again and can then bring the receipt.
    if (switches.take('undecided-messages'))
      return jsonAnswer({ operation_id: id, operation_status: 'processing' });
    // 409 means that the support rejected the operation; texts that failed the check get 422 from
    // write() and never come this far.
    return jsonAnswer(receipt, status === 'rejected' ? 409 : 200);
  };

  // Taking operation_id and attachments out by name leaves only the remaining form fields, such as
  // topic and order_number, in details.
  router.api('POST', '/account/messages', (request) =>
    write(request, ({ subject, body, operation_id: _, attachments: __, ...details }) => ({
      kind: 'create',
      subject: textForm(subject),
      body: textForm(body),
      details,
    })),
  );
  router.api('POST', '/account/messages/:id/messages', (request) =>
    write(request, ({ body }) => ({ kind: 'reply', ticket: request.id(), body: textForm(body) })),
  );
  for (const kind of ['close', 'reopen'] as const) {
    router.api('POST', `/account/messages/:id/${kind}`, (request) =>
      write(request, () => ({ kind, ticket: request.id() })),
    );
  }
}

/** What is wrong with the texts of a message. */
function issuesOf(content: JsonObject, { path }: ShopRequest): JsonObject[] {
  // The path tells what is being written, not the body. Closing and reopening carry no text, so
  // there is nothing to check.
  if (/\/(close|reopen)\/?$/.test(path)) return [];
  // /account/messages starts a conversation and wants a subject, a topic and a body;
  // /account/messages/12/messages is a reply and wants the body alone.
  const isNew = !/\/messages\/[0-9]+\//.test(path);
  const wanted = isNew ? ['subject', 'body'] : ['body'];
  const issues: JsonObject[] = wanted
    .filter((field) => textForm(content[field]).trim() === '')
    .map((field) => ({ field, message: 'این بخش را تکمیل کنید.' }));
  // 4000 units pass, 4001 do not. Issues are gathered, not thrown one by one, so the shopper sees
  // them together.
  if (textForm(content.body).length > longestBody)
    issues.push({ field: 'body', message: 'متن پیام بلند است.' });
  if (isNew && !topics.some(({ value }) => value === content.topic))
    issues.push({ field: 'topic', message: 'یکی از گزینه‌ها را انتخاب کنید.' });
  // A missing field is an issue as well: the client has to send a list. An empty one passes, one
  // with an object in it does not.
  if (!Array.isArray(content.attachments) || content.attachments.some(isJsonObject))
    issues.push({ field: 'attachments', message: 'پیوست پذیرفته نمی‌شود.' });
  return issues;
}
