/*
 * Drives a merge of account 7 into account 9 against a scripted shop. A fresh scene is signed in
 * before each test; `prepare` writes the journal, `submit` sends the merge and `recover` settles
 * its outcome later. `restart` drops the controller and restores a new one, which has only the
 * stores to go by. The tests compare four things that must agree at each stage: the status of the
 * merge, the stored journal, the requests that the shop received and the session that is open
 * afterwards.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import type { AccountMerge } from '../../data/session/account-merges.ts';
import { AuthScene } from '../sign-in/auth-scene.testing.ts';

const operation = '0f8fad5b-d9cb-469f-a165-70867728950e';
const reads = `/app-api/account/merge/operations/${operation}`;
const pair = { source_user_id: 7, target_user_id: 9 };
const always = () => true;

let scene: AuthScene;
let preserve: ReturnType<typeof vi.fn<() => Promise<void>>>;
// `preserve` is made anew with the scene, so its call count starts from zero in each test.
beforeEach(async () => {
  scene = new AuthScene();
  preserve = vi.fn(async () => undefined);
  await scene.signIn();
});

const prepare = (id = operation, target = 9) => scene.auth.prepareAccountMerge(id, 'plan', 'r1', 7, target);
const submit = (merge: AccountMerge) => merge.submit(preserve, always);
const recover = (merge: AccountMerge) => merge.recover(preserve, always);
/**
 * Without a stored journal this gives an empty object, so a missing member compares as undefined
 * instead of failing in JSON.parse.
 */
const journal = async (): Promise<JsonObject> => JSON.parse((await scene.mergeStorage.read()) ?? '{}');
/**
 * Signing in leaves no entry in this list, so the tests can compare it with the merge requests
 * alone.
 */
const asked = () => scene.shop.requests.map(({ method, path }) => `${method} ${path}`);

/**
 * A receipt that passes checkReceiptOwner and readHandedSession for the pair 7 and 9. `more` is
 * spread last and replaces whole members, so a changed `merge` or `profile` must be given
 * complete.
 */
function receipt(more: JsonObject = {}): JsonObject {
  return {
    operation_id: operation,
    status: 'merged',
    operation_status: 'accepted',
    merge: pair,
    access_token: 'token-two',
    session_id: 'session-two',
    expires_at: scene.inSeconds(7200),
    profile: { id: 9, display_name: 'نیما', identity: { phone_verified: true, google_linked: true } },
    ...more,
  };
}

/**
 * The merge comes from the new controller; one held from before the restart belongs to the
 * disposed controller. The error ends a test here when the journal brought nothing back.
 */
async function restart(): Promise<AccountMerge> {
  scene.auth.dispose();
  await scene.restart().restore();
  const merge = scene.auth.pendingMerge;
  if (!merge) throw new Error('Nothing was restored');
  return merge;
}

test('a merge is written down before it is sent, and ends with the session of the account that remains', async () => {
  const merge = await prepare();
  expect(await journal()).toMatchObject({ status: 'prepared', submitted: false, source_token: 'token-one' });
  const recoveryUntil = String((await journal()).recovery_until);
  // The journal keeps local time without a zone. In a zone 3:30 ahead of UTC, 00:00Z is written as
  // 03:30 with no Z, and Date reads such a text as local time, so the same instant comes back in
  // the next check.
  expect(recoveryUntil).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}$/);
  expect(new Date(recoveryUntil).getTime()).toBe(scene.clock.now() + 900_000);

  // Holding the answer back lets the test read the journal while the request is still open. It
  // must say `uncertain` and `submitted` by then, or an application killed at this moment would
  // not know that a merge may have happened.
  const answer = scene.hold('/app-api/account/merge');
  const running = submit(merge);
  await answer.asked;
  expect(await journal()).toMatchObject({ status: 'uncertain', submitted: true });
  expect(scene.auth.mergeNeedsRecovery).toBe(true);
  answer.give(receipt());
  expect(await running).toBe(true);

  expect(scene.sent('/account/merge')).toEqual([
    {
      operation_id: operation,
      plan_id: 'plan',
      revision: 'r1',
      choices: { cart: 'combine', addresses: 'keep_target_fill_empty' },
      consent: true,
      device_name: 'Zelvora Android',
    },
  ]);
  expect(preserve).toHaveBeenCalledOnce();
  expect(scene.auth).toMatchObject({ accountId: 9, sessionId: 'session-two', mergeNeedsRecovery: false });
  expect(await scene.record()).toMatchObject({ access_token: 'token-two', profile: { id: 9 } });
  // Token and receipt are undefined once the merge is completed, and JSON.stringify leaves such
  // members out, so neither stays in the store.
  const { source_token, receipt: kept, ...rest } = await journal();
  expect([source_token, kept, rest.status]).toEqual([undefined, undefined, 'completed']);
  // A completed merge answers from its own state: the shop still counts one request afterwards.
  expect(await recover(merge)).toBe(true);
  expect(asked()).toHaveLength(1);
});

test('a lost answer is settled by reading, never by a second merge', async () => {
  const merge = await prepare();
  scene.shop.on('/app-api/account/merge', () => Promise.reject(new ConnectionError('lost')));
  expect(await submit(merge)).toBe(false);
  expect(merge).toMatchObject({
    status: 'uncertain',
    message: 'نتیجه درخواست محفوظ است؛ برای تکمیل بازیابی دوباره تلاش کنید.',
  });
  // The new run learns from the journal alone that the merge was sent, and therefore asks with a
  // GET. A second POST would show up in the list below.
  const restored = await restart();
  scene.shop.on(reads, () => ({ body: receipt() }));
  expect(await recover(restored)).toBe(true);
  expect(asked()).toEqual(['POST /app-api/account/merge', `GET ${reads}`]);
  expect(scene.auth.accountId).toBe(9);
});

test('the shopper may send it again under the same id, only from the session that began it', async () => {
  const merge = await prepare();
  scene.shop.on('/app-api/account/merge', () => Promise.reject(new ConnectionError('lost')));
  await submit(merge);
  expect(merge.isCutOff).toBe(true);
  // A 404 within the recovery time settles nothing: the status stays `uncertain` and only isCutOff
  // falls. The `processing` answer that follows raises it again.
  scene.shop.on(reads, () => ({ status: 404, body: {} }));
  expect([await recover(merge), merge.isCutOff, merge.status]).toEqual([false, false, 'uncertain']);
  scene.shop.on(reads, () => ({ body: { operation_id: operation, status: 'processing' } }));
  expect([await recover(merge), merge.isCutOff]).toEqual([false, true]);
  // The shop's handler for sending still rejects, so this attempt is lost too. What counts is that
  // it went out under the same operation id.
  expect(await merge.retrySubmission(preserve, always)).toBe(false);
  expect(scene.sent('/account/merge').map(({ operation_id }) => operation_id)).toEqual([
    operation,
    operation,
  ]);
  // Another session takes over, and the merge loses its right to send. The retry then fails
  // without a request, which the unchanged count of 2 shows.
  await scene.signIn({ access_token: 'other', session_id: 'other' });
  expect(merge).toMatchObject({ canRetrySubmission: false, status: 'requiresLogin', abandoned: true });
  expect(await merge.retrySubmission(preserve, always)).toBe(false);
  expect(scene.sent('/account/merge')).toHaveLength(2);
});

test('what the shop refuses leaves no trace', async () => {
  const merge = await prepare();
  // isRejection needs the very operation id and the `rejected` status, and no token or `merge`
  // member beside them. The shop's own message is what the shopper gets to see.
  const refusal = { operation_id: operation, operation_status: 'rejected', message: 'سبد تغییر کرده است.' };
  scene.shop.on('/app-api/account/merge', () => ({ status: 409, body: refusal }));
  expect(await submit(merge)).toBe(false);
  expect(merge).toMatchObject({ status: 'rejected', message: 'سبد تغییر کرده است.' });
  expect(scene.auth).toMatchObject({ mergeNeedsRecovery: false, accountId: 7 });
  await merge.discardRejected();
  expect([scene.auth.pendingMerge, await scene.mergeStorage.read()]).toEqual([undefined, undefined]);
});

test('where the shop hands over no session, the shopper signs in by phone and the merge goes on', async () => {
  const merge = await prepare();
  // An empty profile passes checkReceiptOwner only because requires_target_login is true. The
  // accounts are merged by now, so the old session is closed, but `preserve` has to wait until
  // account 9 is signed in.
  const answer = receipt({ requires_target_login: true, profile: {}, access_token: null, session_id: null });
  scene.shop.on('/app-api/account/merge', () => ({ body: answer }));
  expect(await submit(merge)).toBe(false);
  expect(merge).toMatchObject({
    status: 'requiresLogin',
    abandoned: true,
    sourceToken: undefined,
    message: 'حساب‌ها یکپارچه شده‌اند. برای ادامه وارد حساب شماره همراه شوید.',
  });
  expect(scene.auth.signedIn).toBe(false);
  expect(preserve).not.toHaveBeenCalled();

  await scene.signIn({ access_token: 'phone', session_id: 'phone', profile: { id: 9 } });
  // This receipt brings no token, so the session that the shopper has opened by phone stays in
  // use, although the receipt names `session-two`.
  scene.shop.on(reads, () => ({ body: receipt({ access_token: null }) }));
  expect(await recover(merge)).toBe(true);
  expect(scene.shop.requests.at(-1)?.headers.Authorization).toBe('Bearer phone');
  expect(scene.auth).toMatchObject({ sessionId: 'phone', mergeNeedsRecovery: false });
  expect(preserve).toHaveBeenCalledOnce();
});

// The steps are functions because the table is built before beforeEach runs; `preserve` and
// `scene` don't exist yet at that time.
test.each([
  ['drafts', () => preserve],
  ['new session', () => vi.spyOn(scene.storage, 'write')],
])(
  'a receipt is held until the %s could be stored, and then taken up without a question',
  async (_, step) => {
    const merge = await prepare();
    scene.shop.on('/app-api/account/merge', () => ({ body: receipt() }));
    // Only the first call fails, so the recovery after the restart can finish. It takes the
    // receipt from the journal, which is why no GET appears among the requests.
    step().mockRejectedValueOnce(new Error('The store is full'));
    expect(await submit(merge)).toBe(false);
    const restored = await restart();
    expect(scene.auth.signedIn).toBe(false);
    expect(await recover(restored)).toBe(true);
    expect(asked()).toEqual(['POST /app-api/account/merge']);
    expect(scene.auth).toMatchObject({ accountId: 9, accessToken: 'token-two' });
  },
);

// The message tells which check has stopped the receipt. An id of another operation gets its own,
// so it is judged before the owners are. The lengths lie one above the limits of 16,384 and 128.
// In all these cases neither `preserve` nor the open session may be touched.
describe('an answer is refused', () => {
  const stranger = { profile: { id: 8 } };
  test.each([
    ['of another operation', { operation_id: 'other' }, 'شناسه نتیجه درخواست معتبر نیست.'],
    ['of other accounts', { merge: { ...pair, target_user_id: 8 } }, 'مالک نتیجه درخواست معتبر نیست.'],
    ['with a stranger’s profile', stranger, 'مالک نتیجه درخواست معتبر نیست.'],
    ['with the session that began it', { access_token: 'token-one' }, 'نشست حساب یکپارچه‌شده معتبر نیست.'],
    ['with too long a token', { access_token: 'x'.repeat(16_385) }, 'نشست حساب یکپارچه‌شده معتبر نیست.'],
    ['with a token that no header can carry', { access_token: 'a\0' }, 'نشست حساب یکپارچه‌شده معتبر نیست.'],
    ['with too long a name', { session_id: 'x'.repeat(129) }, 'نشست حساب یکپارچه‌شده معتبر نیست.'],
    [
      'with a session that is over',
      { expires_at: '2020-01-01T00:00:00Z' },
      'اعتبار نشست پایان یافت؛ برای تکمیل بازیابی دوباره وارد شوید.',
    ],
  ])('%s', async (_, change, message) => {
    const merge = await prepare();
    scene.shop.on('/app-api/account/merge', () => ({ body: receipt(change) }));
    expect(await submit(merge)).toBe(false);
    expect(merge.message).toBe(message);
    expect(preserve).not.toHaveBeenCalled();
    expect(scene.auth.accountId).toBe(7);
  });

  test('but not for the longest token and name', async () => {
    const merge = await prepare();
    const longest = { access_token: 'x'.repeat(16_384), session_id: 'x'.repeat(128) };
    scene.shop.on('/app-api/account/merge', () => ({ body: receipt(longest) }));
    expect(await submit(merge)).toBe(true);
  });
});

// The receipt is valid, but it arrives after account 5 has signed in. Taking up its session now
// would throw that shopper out, so the merge is left at `requiresLogin` instead.
test('whoever signs in while the answer is on its way keeps the account', async () => {
  const merge = await prepare();
  const answer = scene.hold('/app-api/account/merge');
  const running = submit(merge);
  await answer.asked;
  await scene.signIn({ access_token: 'other', session_id: 'other', profile: { id: 5 } });
  answer.give(receipt());
  expect(await running).toBe(false);
  expect(scene.auth).toMatchObject({ accountId: 5, mergeNeedsRecovery: false });
  expect(merge).toMatchObject({ running: false, status: 'requiresLogin' });
});

describe('the next merge', () => {
  const next = '1f8fad5b-d9cb-469f-a165-70867728950e';

  test('waits for the outcome of one that was sent', async () => {
    const merge = await prepare();
    // Preparing the same merge again gives back the same object, while a new id is refused with
    // 409 as long as this one is pending.
    expect(await prepare()).toBe(merge);
    await expect(prepare(next)).rejects.toMatchObject({ status: 409 });
    scene.shop.on('/app-api/account/merge', () => Promise.reject(new ConnectionError('lost')));
    await submit(merge);
    // Even when its 900 s are over, a merge that was sent keeps its place, because its outcome is
    // still unknown.
    await scene.clock.advance(900_000);
    await expect(prepare(next)).rejects.toThrow('ابتدا نتیجه درخواست قبلی را بررسی کنید.');
  });

  // Nothing was sent here, so no outcome can be lost. When the 900 s end, the merge is forsaken
  // and a new id is accepted.
  test('takes the place of one that was never sent, once nobody can send it any more', async () => {
    const merge = await prepare();
    await scene.clock.advance(900_000);
    expect(merge).toMatchObject({ status: 'requiresLogin', forsaken: true });
    expect(scene.auth.mergeNeedsRecovery).toBe(false);
    expect(await prepare(next)).toMatchObject({ operationId: next, status: 'prepared' });
  });

  test('takes the place of a refused one, unless the same accounts still have to look at that', async () => {
    const merge = await prepare();
    const refusal = { operation_id: operation, operation_status: 'rejected' };
    scene.shop.on('/app-api/account/merge', () => ({ body: refusal }));
    await submit(merge);
    // The refused merge was not discarded, so it still blocks the pair 7 and 9. A merge into
    // account 10 is another pair and may replace it.
    await expect(prepare(next)).rejects.toMatchObject({ status: 409 });
    expect(await prepare(next, 10)).toMatchObject({ targetUserId: 10 });
  });

  // Each row breaks one condition of checkIntent: the form of the id, the ban on control
  // characters in the plan, the letters allowed in a revision, and two different accounts.
  test.each([
    ['an id that is none', ['x', 'plan', 'r1', 7, 9]],
    ['a plan with a line break', [operation, 'a\nb', 'r1', 7, 9]],
    ['a revision with a blank', [operation, 'plan', 'r 1', 7, 9]],
    ['an account with itself', [operation, 'plan', 'r1', 7, 7]],
  ] as const)('is no merge of %s', async (_, [id, plan, revision, source, target]) => {
    const preparing = scene.auth.prepareAccountMerge(id, plan, revision, source, target);
    await expect(preparing).rejects.toMatchObject({ status: 400 });
  });
});

describe('the journal of an earlier run', () => {
  // Changes what is stored, so a merge has to be prepared first.
  const rewrite = async (change: (record: JsonObject) => JsonObject) =>
    scene.mergeStorage.write(JSON.stringify(change(await journal())));
  const inFuture = (seconds: number) => new Date(scene.clock.now() + seconds * 1000).toISOString();

  // readMergeJournal accepts an end up to 960,000 ms ahead. At 961 s it sets the end to 0, which
  // is long past, and a prepared merge comes back as `requiresLogin`. A final status doesn't
  // depend on the time.
  test.each([
    ['that ends 960 s from now keeps its authority', 960, 'prepared', 'prepared'],
    ['that ends later is from before the clock was set back, and has none', 961, 'prepared', 'requiresLogin'],
    ['stays finished whatever the clock says', 99_999, 'completed', 'completed'],
  ])('%s', async (_, seconds, status, restored) => {
    await prepare();
    await rewrite((record) => ({ ...record, recovery_until: inFuture(seconds), status }));
    await scene.restart().restore();
    expect(scene.auth).toMatchObject({ mergeJournalUnreadable: false, mergeNeedsRecovery: false });
    expect(scene.auth.pendingMerge?.status).toBe(restored);
  });

  test.each([
    [131_072, false],
    [131_073, true],
  ])('has at most 131,072 letters: %i', async (length, isClosed) => {
    await prepare();
    // The padding is blanks, which JSON.parse ignores, so the length alone decides between the two
    // rows.
    const text = (await scene.mergeStorage.read()) ?? '';
    await scene.mergeStorage.write(text.padEnd(length));
    await scene.restart().restore();
    expect(scene.auth.mergeJournalUnreadable).toBe(isClosed);
  });

  test('gives up its authority when its time is over, and opens the accounts once it is settled', async () => {
    const merge = await prepare();
    scene.shop.on('/app-api/account/merge', () => Promise.reject(new ConnectionError('lost')));
    await submit(merge);
    // One second past the 900 s. The first write of the journal fails as well, yet the restored
    // merge must not act as if its authority still held.
    scene.clock.setWallClock(scene.clock.now() + 901_000);
    vi.spyOn(scene.mergeStorage, 'write').mockRejectedValueOnce(new Error('The store is full'));
    const restored = await restart();
    expect(restored).toMatchObject({ status: 'requiresLogin', canRecover: false });
    expect(scene.auth.mergeNeedsRecovery).toBe(true);
    await scene.signIn({ access_token: 'phone', session_id: 'phone', profile: { id: 9 } });
    scene.shop.on(reads, () => ({
      status: 409,
      body: { operation_id: operation, operation_status: 'rejected' },
    }));
    await recover(restored);
    expect(restored.status).toBe('rejected');
    expect(scene.auth.mergeNeedsRecovery).toBe(false);
  });
});

// With the clock two hours back, the recorded end lies 8,100 s ahead instead of 900. Advancing by
// 900 s must still be enough, so the end can't hang on the phone's wall clock alone.
test.each([
  ['', 0, false],
  [', though the phone’s clock was set back', -7_200_000, false],
  [', though it was set back after a restart', -7_200_000, true],
])(
  'a merge that the shop does not know opens both accounts again, once nobody can send it any more%s',
  async (_, change, restarts) => {
    let merge = await prepare();
    scene.shop.on('/app-api/account/merge', () => Promise.reject(new ConnectionError('lost')));
    await submit(merge);
    await scene.signIn({ access_token: 'phone', session_id: 'phone', profile: { id: 9 } });
    // The restart comes before the clock is changed. The other way round, an end 8,100 s ahead
    // would exceed the 960 s limit and be read as 0.
    if (restarts) merge = await restart();
    scene.clock.setWallClock(scene.clock.now() + change);
    scene.shop.on(reads, 404);
    // The first 404 proves nothing, as the merge might still be sent. Once the time is over the
    // same answer is final: the merge counts as rejected and its journal is removed.
    expect([await recover(merge), scene.auth.mergeNeedsRecovery]).toEqual([false, true]);
    await scene.clock.advance(900_000);
    expect([await recover(merge), merge.status]).toEqual([false, 'rejected']);
    expect([scene.auth.mergeNeedsRecovery, await scene.mergeStorage.read()]).toEqual([false, undefined]);
  },
);
