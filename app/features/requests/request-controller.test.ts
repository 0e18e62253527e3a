import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { requestForms } from '../../../sample-shop/state/request-forms.ts';
import { deferred } from '../../base/deferred.ts';
import { ConnectionError, TimeoutError } from '../../base/errors.ts';
import { objectList } from '../../base/json.ts';
import { RequestPhone } from './request-phone.testing.ts';

/**
 * Both texts must equal those in the controller, which picks by draft state: this one for a
 * failure in any state but "uncertain", the other once a submission may have reached the shop.
 */
const interrupted = 'ارتباط کامل نشد. پیش‌نویس محفوظ است؛ دوباره تلاش کنید.';
const unknown = 'نتیجه ارسال هنوز مشخص نیست. با بررسی نتیجه، از ثبت تکراری جلوگیری می‌کنیم.';

let phone: RequestPhone;
beforeEach(async () => {
  phone = await RequestPhone.open();
  // One test below puts changed forms into the shop, so the list is set again before each test.
  phone.shop.requests.forms = requestForms;
});

/** Loses the next request of this name before it reaches the shop, or else only its answer. */
function lose(part: string, isAnswer: boolean, times = 1): void {
  // Counted down just for names that match, so other requests do not use up a loss. With `times`
  // at 1 the first match is lost and the second goes through.
  let left = times;
  phone.onRequest = async (name, ask) => {
    if (!name.startsWith(part) || left-- <= 0) return ask();
    // Awaited before the throw, so the shop has done its work although the phone sees the same
    // error as when nothing arrived.
    if (isAnswer) await ask();
    throw new ConnectionError('lost');
  };
}

test('a board is ordered with its file, and the receipt stays until a new request is wanted', async () => {
  const form = await phone.openForm();
  expect(form.draft?.values).toMatchObject({ contact_name: 'سارا احمدی', layers: '2', consent: '' });
  // Validation fails before any work begins, so this press sends nothing and merely fills
  // `fieldErrors`, in the order checked next.
  expect(await form.submit()).toBe(false);
  expect([...form.fieldErrors.keys()]).toEqual(['board_width', 'board_height', 'consent', 'attachment']);
  form.change('board_width', '۸۰');
  form.change('board_height', '50.5');
  form.change('consent', 'yes');
  const file = await phone.attach(form, 150_000);
  expect(form.fieldErrors.size).toBe(0);
  phone.takeNames();
  expect(await form.submit()).toBe(true);
  // The upload id differs from run to run and is cut off. At 65,536 bytes a piece, 150,000 bytes
  // take three: two full ones and 18,928 bytes.
  expect(phone.takeNames().map((name) => name.replace(/up_.*/, ''))).toEqual([
    'GET /forms',
    'POST /uploads',
    ...Array.from({ length: 3 }, () => 'PUT /uploads/'),
    'POST /requests',
  ]);
  expect(phone.made).toMatchObject([{ fields: { board_width: 80, mobile: '+989120000001' } }]);
  expect(Buffer.compare(phone.made[0]?.file ?? Buffer.of(), file)).toBe(0);

  const again = await phone.openForm();
  expect(again.draft).toMatchObject({ state: 'submitted', receipt: { status: 'new' } });
  // The new draft is stored first and the old file removed afterwards, which is why no copy is
  // left on the phone at the end.
  await again.startNew();
  expect(again.draft).toMatchObject({ state: 'editing', attachment: undefined });
  expect(phone.files.stored.size).toBe(0);
});

describe('a connection that breaks', () => {
  test.each([true, false])(
    'while the request is sent makes one request (only the answer lost: %s)',
    async (isAnswer) => {
      const form = await phone.filledForm();
      await phone.attach(form, 10);
      lose('POST /requests', isAnswer);
      expect(await form.submit()).toBe(false);
      expect([form.draft?.state, form.message, form.editable]).toEqual(['uncertain', unknown, false]);
      // The application ends, and starts again.
      const later = await phone.openForm();
      // Asks under the stored request id. If just the answer was lost, the receipt is there; if
      // the request never arrived, the stored payload is sent again under the same id. Either way
      // the shop makes one.
      expect(await later.resolveSubmission()).toBe(true);
      expect(phone.made).toHaveLength(1);
    },
  );

  test.each([true, false])(
    'in the middle of a file costs only a piece (only the answer lost: %s)',
    async (isAnswer) => {
      const form = await phone.filledForm();
      const file = await phone.attach(form, 200_000);
      let pieces = 0;
      let isBroken = false;
      phone.onRequest = async (name, ask) => {
        const isPiece = name.startsWith('PUT');
        // From the second piece on the line stays dead for every request, until the test resets
        // the flag. The piece is counted even when it does not arrive.
        if (isPiece && ++pieces === 2) isBroken = true;
        if (!isBroken) return ask();
        if (isAnswer && isPiece) await ask();
        throw new ConnectionError('lost');
      };
      expect(await form.submit()).toBe(false);
      isBroken = false;
      expect(form).toMatchObject({
        message: interrupted,
        draft: { state: 'paused', attachment: { offset: 65_536 } },
      });
      // What is left does not take longer because nobody sends it.
      const { eta } = form;
      // The upload stops its clock when its loop ends, so the rate and the time left stay as they
      // were for an hour.
      await phone.clock.advance(3_600_000);
      expect(form.eta).toBe(eta);
      const later = await phone.openForm();
      expect(await later.submit()).toBe(true);
      // 200,000 bytes make four pieces. With the answer lost the shop already has two, and the
      // upload resumes at the offset it reports, 131,072: 2 + 2 = 4. With the piece itself lost,
      // the second goes again: 2 + 3 = 5.
      expect(pieces).toBe(isAnswer ? 4 : 5);
      expect(Buffer.compare(phone.made[0]?.file ?? Buffer.of(), file)).toBe(0);
    },
  );

  test('before the form is there leaves the one of the last visit, even with a draft that can’t be read', async () => {
    await phone.openForm();
    phone.texts.set('zelvora.request-schema.foreign', '{}');
    phone.onRequest = () => Promise.reject(new ConnectionError('offline'));
    // The first text is broken JSON, the second parses but holds no draft. Both count as no draft,
    // so a new one is made from the form cached by the visit above.
    for (const spoilt of ['{', '{}']) {
      phone.texts.set(`zelvora.request-draft.${phone.account}.pcb`, spoilt);
      const form = await phone.openForm();
      expect(form).toMatchObject({ ready: true, offline: true, message: undefined });
    }
    // The cached form of this type is unreadable and the shop is out of reach, so there is nothing
    // to show and opening fails with a message.
    expect(await phone.openForm('foreign')).toMatchObject({
      ready: false,
      message: 'برای دریافت فرم، اتصال اینترنت را بررسی کنید.',
    });
  });
});

test.each([true, false])(
  'what gets lost is sent again only by the shopper (only the answer lost: %s)',
  async (isAnswer) => {
    const form = await phone.filledForm();
    await phone.attach(form, 200_000);
    lose('PUT', isAnswer);
    expect(await form.submit()).toBe(false);
    expect(form).toMatchObject({ message: interrupted, isCutOff: false, draft: { state: 'paused' } });
    lose('POST /requests', isAnswer);
    expect(await form.submit()).toBe(false);
    form.dispose();
    const next = await phone.openForm();
    // The new form has asked the shop nothing about the submission yet; a stored "uncertain" state
    // alone marks it as cut off.
    expect([next.draft?.state, next.isCutOff]).toEqual(['uncertain', true]);
    phone.takeNames();
    await next.heal();
    // Healing may read but not send. When the shop knows nothing of the request the draft stays
    // "uncertain", yet the form no longer counts as cut off, because the shop did answer.
    expect(phone.takeNames().filter((name) => !name.startsWith('GET'))).toEqual([]);
    expect([next.isCutOff, next.message]).toEqual([false, undefined]);
    expect(next.draft?.state).toBe(isAnswer ? 'submitted' : 'uncertain');
    if (!isAnswer) expect(await next.resolveSubmission()).toBe(true);
    expect(phone.made).toHaveLength(1);
  },
);

test('a press counts while the application looks by itself, on a line that says nothing', async () => {
  const silent = deferred<never>();
  phone.onRequest = () => silent.promise;
  const form = phone.form();
  void form.heal();
  const seen = vi.fn();
  form.addListener(() => seen(form.busy));
  // Finds the quiet opening still running and starts no second one. It does notify the listeners,
  // so that the shopper sees the form is busy.
  await form.initialize();
  expect(seen).toHaveBeenLastCalledWith(true);
  form.dispose();

  phone.onRequest = (_, ask) => ask();
  const sent = await phone.filledForm();
  await phone.attach(sent, 10);
  lose('POST /requests', false);
  expect(await sent.submit()).toBe(false);
  let asked = 0;
  // The first question, from `heal`, hangs for good. Looking after a submission does not set
  // `busy`, so the shopper's own press is still accepted and gets an answer.
  phone.onRequest = (_, ask) => (asked++ === 0 ? silent.promise : ask());
  void sent.heal();
  expect(await sent.resolveSubmission()).toBe(true);
  expect(phone.made).toHaveLength(1);
});

describe('a pause', () => {
  test('lets the piece on its way arrive, and drops one that is still being read', async () => {
    const form = await phone.filledForm();
    await phone.attach(form, 200_000);
    phone.onRequest = async (name, ask) => {
      const answer = await ask();
      // Comes after the shop has the piece. The upload still records that answer before it looks
      // at the pause, hence the offset of 65,536.
      if (name.startsWith('PUT')) form.pause();
      return answer;
    };
    expect(await form.submit()).toBe(false);
    expect(form).toMatchObject({
      message: undefined,
      draft: { state: 'paused', attachment: { offset: 65_536 } },
    });
    phone.onRequest = (_, ask) => ask();
    // Pauses between reading and sending. The upload checks again once the bytes are read, and
    // drops them.
    phone.files.onRead = () => form.pause();
    phone.takeNames();
    expect(await form.submit()).toBe(false);
    expect(phone.takeNames().filter((name) => name.startsWith('PUT'))).toEqual([]);
    phone.files.onRead = () => undefined;
    expect(await form.submit()).toBe(true);
  });

  test('while the upload is announced ends as a pause', async () => {
    const form = await phone.filledForm();
    await phone.attach(form, 10);
    phone.onRequest = async (name, ask) => {
      // The draft is not yet "uploading" here, so `pause` leaves its state alone. The upload
      // itself sets and stores "paused" once the shop has answered.
      if (name === 'POST /uploads') form.pause();
      return ask();
    };
    expect(await form.submit()).toBe(false);
    expect([form.draft?.state, (await phone.store.read(phone.account, 'pcb'))?.state]).toEqual([
      'paused',
      'paused',
    ]);
  });
});

test('an upload that the shop has forgotten begins anew', async () => {
  const form = await phone.filledForm();
  const file = await phone.attach(form, 100_000);
  phone.onRequest = (name, ask) => {
    if (name.startsWith('PUT')) form.pause();
    return ask();
  };
  await form.submit();
  phone.onRequest = (_, ask) => ask();
  phone.shop.requests.dropUpload(phone.account, form.draft?.attachment?.uploadId ?? '');
  // Asking for the old upload fails as forgotten, so the attachment drops its id and offset, takes
  // a new request id and is sent from byte 0.
  expect(await form.submit()).toBe(true);
  expect(Buffer.compare(phone.made[0]?.file ?? Buffer.of(), file)).toBe(0);
});

test('a form that has changed is shown again before anything is sent', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 10);
  phone.shop.requests.forms = requestForms.map((known) => ({
    ...known,
    revision: 'new',
    fields: [...objectList(known.fields), { key: 'panel', required: true }],
  }));
  phone.takeNames();
  expect(await form.submit()).toBe(false);
  // A new revision ends the submission right after the form is read. The draft has taken over that
  // revision by then, so the next press can go through.
  expect(phone.takeNames()).toEqual(['GET /forms']);
  expect(form.message).toBe('فرم به‌روز شده است. مشخصات را بازبینی و دوباره ثبت کنید.');
  expect([...form.fieldErrors.keys()]).toEqual(['panel']);
  form.change('panel', '2×2');
  expect(await form.submit()).toBe(true);
});

test.each([
  [
    'a field that it refuses',
    { status: 422, body: { message: 'نه', field: 'items.0.name' } },
    'editing',
    'نه',
  ],
  [
    'a file that it has lost',
    { status: 409, body: { code: 'invalid_upload', message: 'از نو' } },
    'editing',
    'از نو',
  ],
  ['trouble of its own', { status: 500, body: { message: 'بعداً' } }, 'uncertain', 'بعداً'],
])('the shop answers with %s', async (_, refusal, state, message) => {
  const form = await phone.filledForm();
  await phone.attach(form, 10);
  const requestId = form.draft?.requestId;
  phone.shop.faults.plan('POST /app-api/requests', { kind: 'refuse', ...refusal }, 1);
  expect(await form.submit()).toBe(false);
  expect([form.draft?.state, form.message]).toEqual([state, message]);
  // A refusal of the content reopens the draft under a new id. After a 500 the outcome is open, so
  // the id must stay for the shop to recognise the request.
  expect(form.draft?.requestId === requestId).toBe(state === 'uncertain');
  expect(form.fieldErrors.get('items.0.name')).toBe(refusal.status === 422 ? message : undefined);
  // Code "invalid_upload" makes the attachment forget its upload, and the next press sends the
  // file anew. After the 422 the finished upload is used again.
  expect(form.draft?.attachment?.state).toBe(refusal.status === 409 ? 'local' : 'complete');
  expect(await (state === 'uncertain' ? form.resolveSubmission() : form.submit())).toBe(true);
  expect(phone.made).toHaveLength(1);
});

test('whoever signs in next neither sends nor overwrites what the last one has begun', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 100_000);
  const other = await RequestPhone.open();
  const sent = deferred<void>();
  phone.onRequest = async (name, ask) => {
    if (name.startsWith('PUT')) sent.resolve();
    return ask();
  };
  const submitted = form.submit();
  await sent.promise;
  await phone.signIn(other.account);
  phone.takeNames();
  // The answer to the piece arrives under another sign-in. The upload then returns false without
  // recording it, and no request follows.
  expect(await submitted).toBe(false);
  expect(form.active).toBe(false);
  expect(phone.takeNames().filter((name) => /POST|PUT/.test(name))).toEqual([]);
  expect([phone.made, other.made]).toEqual([[], []]);
});

test('a request that could not be stored is not sent, and nobody is asked what has become of it', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 10);
  const { write } = phone.secureStore;
  const refusing = vi.spyOn(phone.secureStore, 'write').mockImplementation((key, text) => {
    // Fails just the save that comes right before sending. The draft goes back to "editing", and
    // that state can be stored again.
    return text.includes('"uncertain"') ? Promise.reject(new Error('The store is full')) : write(key, text);
  });
  expect(await form.submit()).toBe(false);
  expect(form).toMatchObject({ editable: true, message: expect.stringContaining('فضای خالی') });
  refusing.mockRestore();
  const stored: unknown[] = [];
  phone.onRequest = async (name, ask) => {
    // Reads the store at the moment the request leaves, which proves that "uncertain" was written
    // first.
    if (name === 'POST /requests') stored.push((await phone.store.read(phone.account, 'pcb'))?.state);
    return ask();
  };
  expect(await form.submit()).toBe(true);
  expect([stored, phone.made.length]).toEqual([['uncertain'], 1]);
});

test('a late failure of a closed form leaves the draft of the next visit alone', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 10);
  const lost = deferred<never>();
  const asked = deferred<void>();
  phone.onRequest = async (name, ask) => {
    if (!name.startsWith('PUT')) return ask();
    asked.resolve();
    return lost.promise;
  };
  const submitted = form.submit();
  await asked.promise;
  form.pause();
  await form.flush();
  form.dispose();
  const next = await phone.openForm();
  next.change('board_name', 'تازه');
  // As long as the save delay, so the new name is stored before the old form's upload fails. The
  // closed form is no longer active and must not write its draft over it.
  await phone.clock.advance(350);
  lost.reject(new ConnectionError('lost'));
  expect(await submitted).toBe(false);
  expect((await phone.store.read(phone.account, 'pcb'))?.values.board_name).toBe('تازه');
});

test('a file for which the phone has no room leaves the one before in its place', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 100, 'first.zip');
  phone.storeIsFull = true;
  await phone.attach(form, 200, 'second.zip');
  expect(form.message).toBe('ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.');
  // The former file is removed after the new draft is stored. As that save failed, the former one
  // is attached again and the new copy deleted.
  expect([form.draft?.attachment?.name, phone.files.stored.size]).toEqual(['first.zip', 1]);
  phone.storeIsFull = false;
  expect(await form.submit()).toBe(true);
  expect(phone.made[0]?.file).toHaveLength(100);
});

test('a file gets through a line on which the pieces that the shop wants take too long', async () => {
  const { requests } = phone.shop;
  const { chunkSize } = requests;
  requests.chunkSize = 524_288;
  onTestFinished(() => void (requests.chunkSize = chunkSize));
  const form = await phone.filledForm();
  const file = await phone.attach(form, 600_000);
  // Taken before the spy replaces the method; otherwise the replacement would call itself.
  const send = phone.auth.uploadChunk.bind(phone.auth);
  const sizes: number[] = [];
  vi.spyOn(phone.auth, 'uploadChunk').mockImplementation(async (path, bytes, ...place) => {
    sizes.push(bytes.length);
    const ms = bytes.length / 20; // 20 kB in a second
    await phone.clock.advance(Math.min(ms, 22_000));
    if (ms > 22_000) throw new TimeoutError('Response head timed out');
    return send(path, bytes, ...place);
  });
  expect(await form.submit()).toBe(true);
  // The first piece would need 26,214 ms and times out, so the size falls to a quarter, 131,072.
  // Such a piece takes about 6,554 ms, too slow for the 5,000 ms that would double it again. Four
  // of them leave 600,000 - 524,288 = 75,712 bytes.
  expect(sizes).toEqual([524_288, ...Array(4).fill(131_072), 75_712]);
  expect(Buffer.compare(phone.made[0]?.file ?? Buffer.of(), file)).toBe(0);
});

test('a request whose file was taken away has no upload to go on with', async () => {
  const form = await phone.filledForm();
  await phone.attach(form, 100);
  lose('PUT /uploads', false, 9);
  await form.submit();
  expect(form.draft?.state).toBe('paused');
  await form.removeFile();
  expect(form.draft?.state).toBe('editing');
});
