/*
 * Plays histories with rising seeds through one shared Runner and looks at the first fault that
 * comes up. Some tests run the application as it is and expect no fault; others first replace one
 * method of it, or of the shop, with a damaged one and expect the same search to notice. The
 * second sort shows that the silence of the first means something. The replacements sit on
 * prototypes and objects that all tests share, so each must be gone before the next test begins,
 * or its damage would show up there.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { objectMap } from '../../app/base/json.ts';
import { requestUuid } from '../../app/base/uuid.ts';
import { CartRecord } from '../../app/data/cart/cart-record.ts';
import { MergeDrafts } from '../../app/features/account-merge/merge-drafts.ts';
import {
  type MergeOwner,
  PendingAccountMerge,
} from '../../app/features/account-merge/pending-account-merge.ts';
import { CheckoutController } from '../../app/features/checkout/checkout-controller.ts';
import { SecureCheckoutVault } from '../../app/features/checkout/secure-checkout-vault.ts';
import { MessageDelivery } from '../../app/features/messages/message-delivery.ts';
import { PushController } from '../../app/features/push/push-controller.ts';
import { RequestController } from '../../app/features/requests/request-controller.ts';
import type { SecureStore } from '../../app/platform/platform.ts';
import type { FoundFault } from './ledger.ts';
import { Runner } from './runner.ts';
import { candidate, Disk } from './update-history.ts';

let runner: Runner;
beforeAll(() => {
  runner = new Runner();
});
afterAll(() => runner.close());

/**
 * Tries the seeds one after another and stops at the first that fails, so findFault(1, 150) plays
 * seeds 1 to 150 at most. The seed travels with the fault, so a failed expectation prints what is
 * needed to play that history again.
 */
async function findFault(from: number, count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = from; seed < from + count; seed++) {
    const { fault } = await runner.simulate(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('no edit is lost or counts twice, whatever breaks', async () => {
  expect(await findFault(1, 150)).toBeUndefined();
}, 180_000);

test('an edit that is dropped before it is sent is found out', async () => {
  // The real method is taken before the spy replaces it; looked up later, it would be the spy
  // calling itself.
  const { depart } = CartRecord.prototype;
  vi.spyOn(CartRecord.prototype, 'depart').mockImplementation(function (this: CartRecord, operationId) {
    // A Map keeps the order of insertion, so this drops the oldest pending entry just before the
    // real method runs.
    this.pending = new Map([...this.pending].slice(1));
    depart.call(this, operationId);
  });
  expect(await findFault(1, 500)).toMatchObject({ kind: 'lost' });
}, 180_000);

test('every road of signing in leads somewhere, and leaves no session behind', async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  for (let seed = 1; seed <= 300; seed++) {
    const { fault } = await runner.walk(seed);
    // The seed stands on both sides only so that a failure names the walk that went wrong.
    expect({ seed, fault }).toEqual({ seed, fault: undefined });
  }
}, 180_000);

async function findOrderFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.order(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('every order exists once and is known to the shopper, whatever breaks', async () => {
  expect(await findOrderFault(100)).toBeUndefined();
}, 180_000);

test('an order that goes out again under a new id is found out', async () => {
  const { retrySubmission } = CheckoutController.prototype;
  const retry = vi.spyOn(CheckoutController.prototype, 'retrySubmission');
  retry.mockImplementation(function (this: CheckoutController) {
    // Only an open operation that is not being worked on gets the new id; any other retry goes
    // through unchanged. The id is what lets the shop recognise an order it has already taken, so
    // a new one makes the retry look like another order.
    if (this.hasOpenOperation && !this.busy)
      this.operation = { ...this.operation, operation_id: requestUuid() };
    return retrySubmission.call(this);
  });
  expect(await findOrderFault(200)).toMatchObject({ kind: 'forgotten' });
}, 180_000);

test('an order that goes out before it is written down is found out', async () => {
  const { write } = SecureCheckoutVault.prototype;
  // Holds the latest text of each vault that has not been written yet. The key is the vault
  // itself, so the vaults of different phones do not mix.
  const waiting = new WeakMap<object, string>();
  const late = vi.spyOn(SecureCheckoutVault.prototype, 'write');
  // Each note is made when the next one comes.
  late.mockImplementation(async function (this: SecureCheckoutVault, text) {
    const before = waiting.get(this);
    waiting.set(this, text);
    // With the notes A, B and C, the first call stores nothing, the second stores A and the third
    // stores B. The caller is told that all went well while the store is one note behind.
    if (before !== undefined) await write.call(this, before);
  });
  expect(await findOrderFault(100)).toBeDefined();
}, 180_000);

test('an order that goes out while it is still being written down is found out', async () => {
  const { write } = SecureCheckoutVault.prototype;
  const hasty = vi.spyOn(SecureCheckoutVault.prototype, 'write');
  hasty.mockImplementation(async function (this: SecureCheckoutVault, text) {
    // The write is started but not awaited, so the caller goes on while the note may still be
    // under way. The catch is needed because nobody else holds this promise, and a failed write
    // would end as an unhandled rejection.
    write.call(this, text).catch(() => undefined);
  });
  expect(await findOrderFault(100)).toBeDefined();
}, 180_000);

async function findMessageFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.message(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('every message to the support arrives once, from whoever has written it', async () => {
  expect(await findMessageFault(150)).toBeUndefined();
}, 180_000);

test('a message that goes out again under a new id is found out', async () => {
  const { restore } = MessageDelivery.prototype;
  const again = vi.spyOn(MessageDelivery.prototype, 'restore');
  again.mockImplementation(function (this: MessageDelivery, operation) {
    const id = requestUuid();
    const payload = { ...objectMap(operation.payload), operation_id: id };
    // An operation without keys is passed on as it is, for it holds no message to send again.
    // Otherwise the new id goes into the operation and its payload alike, so that the two still
    // agree and only the change of id is put to the test.
    const isThere = Object.keys(operation).length > 0;
    restore.call(this, isThere ? { ...operation, payload, operation_id: id } : operation);
  });
  expect(await findMessageFault(200)).toMatchObject({ kind: 'doubled' });
}, 180_000);

async function findRequestFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.request(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('every board is ordered once, with its whole file', async () => {
  expect(await findRequestFault(100)).toBeUndefined();
}, 180_000);

test('a board that is ordered again under a new id is found out', async () => {
  const { resolveSubmission } = RequestController.prototype;
  const resolve = vi.spyOn(RequestController.prototype, 'resolveSubmission');
  resolve.mockImplementation(function (this: RequestController) {
    const { draft, busy } = this;
    // Only a board that has been submitted before and is not being sent right now is changed.
    // Draft and payload get the same id, so the request is sound in itself and merely unknown to
    // the shop.
    if (draft?.submittedPayload && !busy) {
      draft.requestId = requestUuid();
      draft.submittedPayload = { ...draft.submittedPayload, request_id: draft.requestId };
    }
    return resolveSubmission.call(this);
  });
  expect(await findRequestFault(200)).toBeDefined();
}, 180_000);

async function findPushFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.push(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('every notice of an order is shown once, and only to whoever has ordered', async () => {
  expect(await findPushFault(100)).toBeUndefined();
}, 180_000);

test('a phone that registers before the session before it has ended is found out', async () => {
  // The getter now says that nothing of an earlier session is left to clean up, so the controller
  // has no reason to wait before it registers.
  vi.spyOn(PushController.prototype, 'cleanupPending', 'get').mockReturnValue(false);
  expect(await findPushFault(300)).toBeDefined();
}, 180_000);

test('a real host that is killed keeps what it has stored, and its history can be replayed', async () => {
  let seed = 1;
  // The simulation serves to find a history in which a phone is killed at least twice; only that
  // one is then run against a real host. There is no upper limit but the timeout of the test.
  while ((await runner.simulate(seed)).kills < 2) seed++;
  const end = await runner.run(seed);
  expect(end).toMatchObject({ fault: undefined });
  expect(end.kills).toBeGreaterThan(0);
  // The outcomes say for each kill whether the cut-off call still took effect, which a real
  // process decides by itself. Given to the simulation, they must lead to the very same end:
  // kills, edits, outcomes and fault.
  expect(await runner.simulate(seed, { outcomes: end.outcomes })).toEqual(end);
}, 180_000);

test('a shop that forgets what it has answered is found out', async () => {
  const { answered } = runner.gate.shop;
  // Does the work at every call and never reports a repetition, so a request that arrives twice
  // counts twice.
  vi.spyOn(answered, 'once').mockImplementation((_scope, _id, _content, work) => ({
    answer: work(),
    repeated: false,
  }));
  expect(await findFault(1, 500)).toMatchObject({ kind: 'doubled' });
}, 180_000);

async function findUpdateFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.update(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('only the very package is handed over, and what had come is not asked for again', async () => {
  expect(await findUpdateFault(200)).toBeUndefined();
}, 180_000);

test('a package that is handed over unchecked is found out', async () => {
  const { sha256 } = candidate;
  // Whatever bytes are on the disk, their digest now equals the one expected of the package, so a
  // damaged one passes the check.
  vi.spyOn(Disk.prototype, 'digest').mockResolvedValue(sha256);
  expect(await findUpdateFault(200)).toMatchObject({ kind: 'apart' });
}, 180_000);

async function findMergeFault(count: number): Promise<(FoundFault & { seed: number }) | undefined> {
  for (let seed = 1; seed <= count; seed++) {
    const { fault } = await runner.merge(seed);
    if (fault) return { ...fault, seed };
  }
  return undefined;
}

test('two accounts become one or stay as they were, and can be changed afterwards', async () => {
  expect(await findMergeFault(150)).toBeUndefined();
}, 180_000);

test('a merge that is forgotten as soon as the shop has done it is found out', async () => {
  const { persist } = PendingAccountMerge.prototype;
  const forget = vi.spyOn(PendingAccountMerge.prototype, 'persist');
  forget.mockImplementation(function (this: PendingAccountMerge) {
    // Until the source is merged the journal is written as usual. From then on each attempt to
    // write it clears the storage instead, so a phone killed after that no longer knows of a merge
    // it has to finish.
    if (!this.sourceMerged) return persist.call(this);
    const { session } = Reflect.get(this, '_owner') as MergeOwner;
    return session.store(() => session.merges.storage.clear());
  });
  expect(await findMergeFault(150)).toMatchObject({ kind: 'lost' });
}, 180_000);

test('a merge that leaves drafts behind is found out', async () => {
  vi.spyOn(MergeDrafts.prototype, 'carryOver').mockResolvedValue(undefined);
  expect(await findMergeFault(200)).toMatchObject({ kind: 'lost' });
}, 180_000);

// The flag decides on which side of the copying the journal is deleted: true before it, false
// after it. Either way a kill soon afterwards finds no journal to go on from.
test.each([
  ['the drafts are copied', true],
  ['the new session is written', false],
])(
  'a merge whose journal goes before %s is found out',
  async (_, isFirst) => {
    const { carryOver } = MergeDrafts.prototype;
    const hasty = vi.spyOn(MergeDrafts.prototype, 'carryOver');
    hasty.mockImplementation(async function (this: MergeDrafts, ...move) {
      // The vault is a private field, so it is reached by its name through Reflect.
      const forget = () =>
        (Reflect.get(this, '_vault') as SecureStore).delete('zelvora.pending-account-merge');
      if (isFirst) await forget();
      await carryOver.apply(this, move);
      if (!isFirst) await forget();
    });
    expect(await findMergeFault(300)).toMatchObject({ kind: 'lost' });
  },
  180_000,
);
