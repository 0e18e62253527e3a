/*
 * Tests the journal against a store that is just the variable `stored`, so a case can read,
 * replace or spoil the text directly. Helpers build the stages of a request for a product: a
 * draft, one with its body, and one with the shop's receipt. `lay` writes such entries without
 * passing through the journal's own checks on saving, and `open` starts a fresh journal over
 * whatever text is there.
 */
import { beforeEach, expect, test } from 'vitest';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { ContentIntentJournal } from './content-intent-journal.ts';
import { PublicIntent, SettledIntent } from './content-intents.ts';
import { contentSignalPayloadHash } from './content-signal.ts';
import { ContentSignalReceipt } from './content-signal-answers.ts';
import type { PreferencesContentIntentStore } from './preferences-content-intent-store.ts';

const day = 86_400_000;
const now = Date.UTC(2026, 11, 30);
const revision = 'a'.repeat(64);
let stored: string | undefined;
let forgotten: number[];
let journal: ContentIntentJournal;

beforeEach(() => {
  stored = undefined;
  open();
});

/**
 * Leaves `stored` alone, so a call in the middle of a test acts like a restart: memory is empty
 * until `restore` reads the text again.
 */
function open(): void {
  forgotten = [];
  const store = { read: async () => stored, write: async (text: string) => void (stored = text) };
  journal = new ContentIntentJournal(store as unknown as PreferencesContentIntentStore, (id) =>
    forgotten.push(id),
  );
}

/**
 * The intent's id follows the product unless given. `draft(1, 9)` is thus a second request for
 * product 1, and `draft(2, 1)` reuses the id of product 1 for another product.
 */
function draft(productId: number, id = productId): PublicIntent {
  return new PublicIntent({
    productId,
    researchParentId: 1,
    intentId: `00000000-0000-4000-8000-${String(id).padStart(12, '0')}`,
    qualityRevision: revision,
    clientVersion: undefined,
    missing: ['missing_pinout'],
  });
}

function sent(productId: number): PublicIntent {
  const intent = draft(productId);
  // The id and revision must repeat those of the draft, and the client version stays absent as it
  // is there; otherwise `freeze` throws.
  return intent.freeze({
    intent_id: intent.intentId,
    intent_created_at: instantText(now),
    kind: 'request',
    quality_revision: revision,
    platform: 'flutter_android',
    outcome: 'content_gap',
  });
}

/** Taken by the shop at this time. */
function settled(productId: number, at: number): SettledIntent {
  const { body } = sent(productId);
  if (!body) throw new Error('Not sent');
  // The hash comes from the very body that is settled, as `SettledIntent` refuses an answer whose
  // hash differs.
  const expected = {
    payloadHash: contentSignalPayloadHash(productId, body),
    intentId: body.intent_id,
    kind: 'request',
    productId,
  } as const;
  const json = {
    schema_version: 1,
    intent_id: body.intent_id,
    product_id: productId,
    research_parent_id: 1,
    kind: 'request',
    payload_hash: expected.payloadHash,
    admission_state: 'committed',
    disposition: 'deduplicated',
    receipt_id: revision,
    notification_state: 'not_required',
    admitted_at: instantText(at),
    unique_request_count: 3,
  };
  return new SettledIntent(productId, body, ContentSignalReceipt.fromJson(json, expected));
}

/** A journal as it lies on the phone. */
function lay(
  intents: readonly PublicIntent[],
  records: readonly SettledIntent[],
  change: JsonObject = {},
): void {
  // `change` is spread last, so it can replace a regular field with a broken one.
  stored = JSON.stringify({
    schema_version: 2,
    intents: intents.map((intent) => intent.toJson()),
    settled: records.map((record) => record.toJson()),
    ...change,
  });
}

const ids = (from: number, count: number) => Array.from({ length: count }, (_, place) => from + place);

test('what is written is read back, and an answer takes the place of its request alone', async () => {
  await journal.save(sent(1));
  await journal.save(draft(2));
  // Product 2 has only a draft, without a body, so there is nothing sent that an answer could
  // belong to.
  await expect(journal.saveSettlement(settled(2, now))).rejects.toThrow();
  await journal.saveSettlement(settled(1, now));
  await expect(journal.save(draft(1, 9))).rejects.toThrow();
  open();
  await journal.restore();
  expect([[...journal.open.keys()], [...journal.settled.keys()]]).toEqual([[2], [1]]);
  // Product 1 comes after 2 now, because its entry was deleted on settlement and a map puts a new
  // key at the end.
  await journal.save(draft(1, 9), { replaceSettled: true });
  expect([[...journal.open.keys()], journal.settled.size]).toEqual([[2, 1], 0]);
});

test('the 129th open request is refused, and later writes go on', async () => {
  // The arrow keeps the index that `map` passes from becoming the draft's second argument, its id.
  lay(
    ids(1, 128).map((id) => draft(id)),
    [],
  );
  await journal.restore();
  const before = stored;
  const refused = journal.save(draft(129));
  // Both saves are started before either is awaited, which shows that a failed write doesn't block
  // the queue. Product 5 already has a draft, so replacing it keeps the number at 128.
  const later = journal.save(sent(5));
  await expect(refused).rejects.toThrow();
  expect(before).not.toContain('dispatching');
  await later;
  expect(journal.open.get(5)?.body).toBeDefined();
});

test('a request that is sent finds room for its answer: the oldest answers go, once they are a day old', async () => {
  lay(
    [],
    ids(1, 256).map((id) => settled(id, now - id * 1000)),
  );
  await journal.restore();
  const room = { reserveSettlement: true };
  // 256 answers and one request under way would need 257 places. Without the shop's time no answer
  // counts as old, so none may go.
  await expect(journal.save(sent(300), room)).rejects.toThrow();
  // Product 256 is a day old at `now + day - 256_000`. One millisecond earlier the save still
  // fails; at that exact moment it drops this one record, leaving 255 answers and one reserved
  // place.
  await expect(journal.save(sent(300), { ...room, serverTime: now + day - 256_001 })).rejects.toThrow();
  await journal.save(sent(300), { ...room, serverTime: now + day - 256_000 });
  expect([forgotten, journal.settled.size]).toEqual([[256], 255]);
});

// Each case spoils one rule. The byte limit is passed by one, and the reservation case has 57 sent
// requests and 200 answers, each list within its own limit but together 257.
test.each<[string, () => void]>([
  ['Invalid content object', () => (stored = '[]')],
  ['Invalid content journal', () => (stored = '{"schema_version":2,"intents":[]}')],
  ['Invalid content journal', () => (stored = '{"schema_version":1,"intents":[],"settled":[]}')],
  ['Content journal exceeded its bound', () => (stored = ' '.repeat(524_289))],
  ['Duplicate content journal product', () => lay([draft(1), draft(2, 1)], [])],
  ['Duplicate settled content intent', () => lay([draft(1)], [settled(1, now)])],
  [
    'Invalid content settlement reservation',
    () =>
      lay(
        ids(1, 57).map(sent),
        ids(100, 200).map((id) => settled(id, now)),
      ),
  ],
  [
    'Invalid public intent journal entry',
    () => (stored = JSON.stringify({ schema_version: 1, intents: [draft(1).toJson()] })),
  ],
  [
    'Invalid content receipt journal fields',
    () => {
      // The record's own JSON leaves the request count out of the receipt. Here the receipt is
      // written without that option, and the check of its fields refuses it.
      const record = settled(1, now);
      lay([], [], { settled: [{ ...record.toJson(), receipt: record.receipt?.toJson() ?? null }] });
    },
  ],
])('%s: nothing of such a journal is used', async (message, prepare) => {
  prepare();
  await expect(journal.restore()).rejects.toThrow(message);
  expect([journal.open.size, journal.settled.size]).toEqual([0, 0]);
});

test('a journal of the first version is read', async () => {
  // The first version knew no phase, and an entry that names one is refused there, so it is taken
  // out.
  const { phase: _, ...intent } = sent(1).toJson();
  stored = JSON.stringify({ schema_version: 1, intents: [intent] });
  await journal.restore();
  expect(journal.open.get(1)?.body?.kind).toBe('request');
});
