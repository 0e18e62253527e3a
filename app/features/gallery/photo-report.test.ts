/*
 * Drives `PhotoReport` through a real `StoreRepository` against a sample shop that is started
 * afresh for each test. `open` stands for one opening of the dialog: handing it an earlier draft
 * continues that report, and `sent` keeps the bodies that went out. The tests follow a report from
 * queued to accepted, then lost answers, refusals and failure, checking each time whether the
 * words and the request id survive. The last one replaces the shop with a made-up answer.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { type SampleShop, startSampleShop } from '../../../sample-shop/server.ts';
import type { JsonObject } from '../../base/json.ts';
import { StoreRepository } from '../../data/store-repository.ts';
import { GalleryPhotoTarget } from '../../domain/gallery-photo-target.ts';
import { GalleryReportDraft } from './gallery-report-draft.ts';
import { PhotoReport } from './photo-report.ts';

const path = '/wp-json/zelvora/v1/gallery-report';
const text = 'جای پایه‌ها در عکس درست نیست.';
let sample: SampleShop;
let phone: TestPlatform;
let repository: StoreRepository;
let target: GalleryPhotoTarget;

beforeEach(async () => {
  sample = await startSampleShop({ products: 350 });
  // The platform needs the port of the running shop, so the shop starts first.
  phone = createTestPlatform({ names: shopNames(sample.port) });
  repository = new StoreRepository(phone.platform);
  const id = sample.examples.ordinary;
  const [photo] = (await repository.product(id)).images;
  // `resolve` may yield nothing, and without a target no test makes sense, so the setup stops
  // here.
  const found = photo && GalleryPhotoTarget.resolve(photo, id);
  if (!found) throw new Error('The photo can not be reported');
  target = found;
});
afterEach(async () => {
  // Taken down in the reverse order of the setup: the repository uses the phone, and the phone's
  // names point at the shop.
  repository.dispose();
  await phone.dispose();
  await sample.close();
});

/** A dialog, perhaps one that is opened again, and what it has sent. */
function open(draft = new GalleryReportDraft()) {
  const sent: JsonObject[] = [];
  const report = new PhotoReport(target, draft, (body) => {
    // The request for a nonce has no body and is not recorded, so `sent` counts reports and status
    // questions only.
    if (body) sent.push(body);
    return repository.galleryReport(body);
  });
  return { report, draft, sent };
}

test('a report is queued, asked for and accepted; its photo can then be reported no more', async () => {
  const { report, draft, sent } = open();
  report.edit(' ab ');
  await report.submit();
  // Trimmed, this is two letters, one short of the least, so nothing goes out.
  expect([report.canSubmit, sent]).toEqual([false, []]);
  report.edit(` ${text} `);
  await report.submit();
  expect([report.message, report.canSubmit, report.isReadOnly]).toEqual([
    'گزارش در صف ارسال است.',
    true,
    true,
  ]);
  // Closed and opened again in between.
  const again = open(draft);
  // The new dialog shares only the draft. Its receipt turns this submit into a status question
  // under the same request id.
  await again.report.submit();
  expect(sent).toMatchObject([{ operation: 'report', text }]);
  expect(again.sent).toMatchObject([{ operation: 'status', request_id: sent[0]?.request_id }]);
  expect([again.report.message, again.report.text, again.report.canSubmit]).toEqual([
    'گزارش تصویر ثبت شد.',
    '',
    false,
  ]);
});

test('a report whose answer is lost is the same report when it is sent again', async () => {
  const { report, draft, sent } = open();
  report.edit(text);
  // The shop gets the report but the answer never arrives, so the client can't know whether it
  // counted.
  sample.shop.faults.plan(`POST ${path}`, { kind: 'drop-answer' });
  await report.submit();
  expect([report.message, report.isReadOnly]).toEqual(['ثبت گزارش تأیید نشد. متن شما محفوظ است.', true]);
  await report.submit();
  expect(draft.status).toBe('accepted');
  const [first, second] = sent;
  // Only the nonce may differ. A changed request id would make the retry a second report.
  expect(second).toEqual({ ...first, nonce: expect.not.stringMatching(String(first?.nonce)) });
});

test.each([
  ['media_identity_conflict', /^این نسخه از تصویر تغییر کرده است/, true],
  ['report_rate_limited', /^تعداد گزارش‌ها زیاد است/, true],
  ['report_invalid_text', /^لطفاً توضیح گزارش را بررسی کنید/, false],
])('a refusal "%s" is told, and keeps the words', async (refusal, message, isReadOnly) => {
  const { report, sent } = open();
  report.edit(text);
  // The submit after the refusal is queued, so the value 1 is used up by a single request.
  sample.shop.switches.set(refusal, 1);
  await report.submit();
  expect(report.message).toMatch(message);
  expect([report.text, report.isReadOnly, report.canSubmit]).toEqual([text, isReadOnly, true]);
  await report.submit();
  // The words that stay locked go out under the old id; the words that may be edited again get a
  // new one.
  const isSameReport = sent[0]?.request_id === sent[1]?.request_id;
  expect([report.status, isSameReport]).toEqual(['queued', isReadOnly]);
});

test('a queued report that fails leaves the words for another one', async () => {
  const { report, sent } = open();
  report.edit(text);
  await report.submit();
  // The draft holds a receipt by now, so the next submit asks for the status and learns of the
  // failure.
  sample.shop.switches.set('report_failed', 1);
  await report.submit();
  expect([report.message, report.text, report.isReadOnly]).toEqual([
    'ارسال گزارش انجام نشد. متن شما محفوظ است.',
    text,
    false,
  ]);
  await report.submit();
  // `sent[1]` was the status question; this third body is a full report again, with an id of its
  // own.
  expect(sent[2]).toMatchObject({ operation: 'report', text });
  expect(sent[2]?.request_id).not.toBe(sent[0]?.request_id);
});

// Each row spoils one thing. The given answer is spread over an echo of the right request id, so
// only the first row has a wrong one; the last has the right length but capitals.
test.each<[string, JsonObject]>([
  ['another report', { request_id: 'ab'.repeat(16), status: 'accepted' }],
  ['an unknown outcome', { status: 'done' }],
  ['no receipt', { status: 'queued' }],
  ['a receipt of another form', { status: 'queued', receipt: 'AB'.repeat(32) }],
])('an answer with %s counts for nothing', async (_, answer) => {
  const draft = new GalleryReportDraft();
  const report = new PhotoReport(
    target,
    draft,
    async (body): Promise<JsonObject> =>
      body ? { request_id: body.request_id ?? null, ...answer } : { nonce: '0123456789' },
  );
  report.edit(text);
  await report.submit();
  expect([report.status, report.message]).toEqual([undefined, 'ثبت گزارش تأیید نشد. متن شما محفوظ است.']);
  // The id stays for a retry, while nothing from the doubtful answer has reached the draft.
  expect([draft.requestId, draft.receipt]).toEqual([expect.stringMatching(/^[a-f0-9]{32}$/), undefined]);
});
