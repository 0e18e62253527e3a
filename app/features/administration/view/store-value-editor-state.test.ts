/*
 * Runs the editor state against a simulated back office, with a clock that moves only when a test
 * advances it. Each test opens an editor, types through fill and presses the main button through
 * proceed, then looks at the step, the message and how the dialog was closed. The rates come
 * first, with their delayed confirmation and rechecks, then the titles, which are written in one
 * request. Every test starts from a new office, so faults, switches and changed values do not
 * carry over.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { type AdminPhone, BackOffice } from '../back-office.testing.ts';
import type { ManagedValue } from './managed-value.ts';
import { StoreValueEditorState } from './store-value-editor-state.ts';

let office: BackOffice;
let phone: AdminPhone;
let device: TestDevice;
/** How the dialog was closed. */
let result: boolean | undefined;
// Resetting result matters as much as the new office: the route below counts as active only while
// result is undefined.
beforeEach(async () => {
  office = new BackOffice();
  phone = await office.open();
  device = new TestDevice();
  result = undefined;
});

function create(value: ManagedValue, who = phone): StoreValueEditorState {
  // Without a session identity the empty string would never equal it, so the editor would not be
  // allowed to do anything.
  return new StoreValueEditorState({
    value,
    sessionId: who.auth.sessionIdentity ?? '',
    auth: who.auth,
    management: who.management,
    device,
    clock: office.clock,
    route: {
      // A getter, because the state asks again after each answer and must see a dialog that was
      // closed in the meantime.
      get isActive() {
        return result === undefined;
      },
      isCurrent: true,
      close: (answer) => {
        result = answer;
        return true;
      },
    },
  });
}

async function open(value: ManagedValue, who = phone): Promise<StoreValueEditorState> {
  const state = create(value, who);
  // A new state stands at 'read', so this first press loads the value and leads to 'enter', or to
  // 'check' if a rate edit is still open.
  await state.proceed();
  return state;
}

/**
 * Stops at the confirmation when the entry is valid: proceed at 'enter' only checks. Writing takes
 * one more proceed. The date defaults to the one already in the field, so a title test can leave
 * it out.
 */
async function fill(state: StoreValueEditorState, value: string, date = state.dateField): Promise<void> {
  state.valueField = value;
  state.dateField = date;
  await state.proceed();
}

describe('a rate', () => {
  const openRate = (who = phone) => open({ code: 'USD' }, who);

  test('typed in Persian digits is shown for the last word, written, and closes the editor once it holds', async () => {
    const state = await openRate();
    expect(state).toMatchObject({ valueField: '129500', dateField: '2026-12-21', step: 'enter' });
    // Spaces and two kinds of non-Latin digits are mixed on purpose; the fields keep them, and
    // only entry is trimmed and converted.
    await fill(state, ' ۱۴۰۰۰۰ ', '٢٠٢٦-۱۲-۳۰');
    expect(state).toMatchObject({ step: 'confirm', entry: { text: '140000', date: '2026-12-30' } });
    await state.proceed();
    expect(state).toMatchObject({ step: 'check', message: undefined });
    // The rechecks come 1 second after the edit and 3 seconds after that answer, so at 4 seconds.
    // At 3.9 the second has not run; at 4.1 it has, and closes the dialog.
    await office.clock.advance(3900);
    expect(result).toBeUndefined();
    await office.clock.advance(200);
    expect(result).toBe(true);
  });

  // In order: a leading zero, eleven digits where ten are the limit, a day that February lacks,
  // and the present rate in Persian digits, which equals 129500 once converted.
  test.each([
    ['0123', '2026-12-21', 'مبلغ صحیح به تومان و تاریخ معتبر میلادی وارد کنید.'],
    ['12345678901', '2026-12-21', 'مبلغ صحیح به تومان و تاریخ معتبر میلادی وارد کنید.'],
    ['140000', '2025-02-30', 'مبلغ صحیح به تومان و تاریخ معتبر میلادی وارد کنید.'],
    ['۱۲۹۵۰۰', '2026-12-21', 'نرخ و تاریخ تغییری نکرده‌اند.'],
  ])('of %s from %s is refused without a request', async (amount, date, message) => {
    const state = await openRate();
    await fill(state, amount, date);
    expect(state).toMatchObject({ step: 'enter', message });
    // The one request is the reading at opening.
    expect(phone.requests).toEqual(['GET /admin/currency']);
  });

  test('under way is asked for after 1, 3 and 6 seconds, then only by hand, and never from the background', async () => {
    const state = await openRate();
    // Keeps the edit pending however often it is asked for, so that the whole row of rechecks is
    // used up.
    phone.rewrite('GET /admin/currency/requests/', (body) => ({ ...body, state: 'processing' }));
    await fill(state, '140000');
    await state.proceed();
    const asked = async (ms: number) => {
      // Empties the recorded list in place, so each call counts just the requests made during its
      // own span of time.
      phone.requests.splice(0);
      await office.clock.advance(ms);
      return phone.requests.length;
    };
    // The spans end at 0.9, 1.1, 3.9 and 4.1 seconds, on either side of the rechecks at 1 and 4.
    expect([await asked(900), await asked(200), await asked(2800), await asked(200)]).toEqual([0, 1, 0, 1]);
    // The third recheck falls due at 10 seconds, finds the device paused and asks nothing. It also
    // sets no further timer.
    device.state = 'paused';
    expect(await asked(20_000)).toBe(0);
    device.state = 'resumed';
    // Asking by hand still works, but all three delays are spent, so another pending answer starts
    // no timer.
    await state.proceed();
    expect(await asked(20_000)).toBe(0);
    expect(state.step).toBe('check');
    state.dispose();

    // The edit is still open for the same phone, so a new editor goes from reading straight to
    // 'check', with the old rate in its field.
    const next = await openRate();
    expect(next).toMatchObject({ step: 'check', valueField: '129500' });
  });

  test('whose answer was lost with the line is asked for by itself until it holds', async () => {
    const state = await openRate();
    await fill(state, '140000');
    // The POST reaches the shop before the error is thrown, so the edit exists there although its
    // answer is lost. Other requests fail without arriving.
    phone.onRequest = async (name, ask) => {
      if (name.startsWith('POST')) await ask();
      throw new ConnectionError('Lost');
    };
    await state.proceed();
    expect(state).toMatchObject({ isCutOff: true, step: 'check' });
    phone.onRequest = (_, ask) => ask();
    // A cut-off answer sets no timer of its own; heal asks once, and the pending answer to that
    // starts the rechecks at 1 and 4 seconds.
    await state.heal();
    await office.clock.advance(4100);
    expect(result).toBe(true);
  });

  test('that somebody else has changed meanwhile must be read again', async () => {
    const state = await openRate();
    const other = await office.open();
    const base = await other.management.readAdminCurrency();
    // Another currency is changed, yet the USD edit conflicts too, because it is sent with the
    // whole set of rates that was read as its base.
    await other.management.editAdminCurrency('CNY', 19_000, '2026-12-30', base);
    await office.clock.advance(4000);
    await fill(state, '140000');
    await state.proceed();
    expect(state).toMatchObject({
      step: 'read',
      message: 'نرخ قبلی تغییر کرده است. مقدار تازه را بخوانید و دوباره تأیید کنید.',
    });
    await state.proceed();
    // The USD rate itself is as before, so the new reading leaves the typed amount in place.
    expect(state).toMatchObject({ step: 'enter', message: undefined, valueField: '140000' });
    office.shop.switches.set('rate-change-fails', 1);
    await fill(state, '140000');
    await state.proceed();
    await office.clock.advance(4000);
    expect(state).toMatchObject({
      step: 'read',
      message: 'تغییر ثبت نشد. ابتدا نرخ جاری را دریافت کنید.',
    });
  });
});

describe('a title', () => {
  const openTitle = () => open({ productId: office.product });

  test('is written after the last word, and back to the fields until then', async () => {
    const state = await openTitle();
    expect(state.valueField).toBe(office.title);
    await fill(state, office.title);
    // The unchanged title and the one with a sign are both stopped by the check, so the step
    // remains 'enter' and nothing is sent.
    expect(state.message).toBe('عنوان تغییری نکرده است.');
    await fill(state, 'a > b');
    expect(state.message).toBe('عنوان معتبر و بدون نشانه‌گذاری وارد کنید.');
    await fill(state, 'عنوان تازه');
    state.revise();
    expect(state).toMatchObject({ step: 'enter', valueField: 'عنوان تازه' });
    // After going back, the first press only checks again; the second one writes.
    await state.proceed();
    expect(result).toBeUndefined();
    await state.proceed();
    expect(result).toBe(true);
    expect(office.title).toBe('عنوان تازه');
  });

  test.each([
    [409, 'اطلاعات تغییر کرده است. نسخهٔ تازه را بخوانید و دوباره تأیید کنید.'],
    [403, 'اجازهٔ کافی ندارید یا باید دوباره وارد شوید.'],
    [422, 'مقدار واردشده معتبر نیست.'],
    [500, 'نتیجه تأیید نشد. وضعیت موجود را بررسی کنید.'],
  ])('refused with %i must be read again', async (status, message) => {
    const state = await openTitle();
    await fill(state, 'عنوان تازه');
    // Planned for the writing alone, so the reading at opening has already succeeded.
    office.shop.faults.plan('PUT /app-api/admin/*', { kind: 'refuse', status });
    await state.proceed();
    expect(state).toMatchObject({ step: 'read', busy: false, message });
  });

  test('whose writing failed stays in the field when the same value is read again, and waits for the last word', async () => {
    const state = await openTitle();
    await fill(state, 'عنوان تازه');
    office.shop.faults.plan('PUT /app-api/admin/*', { kind: 'break' });
    await state.proceed();
    expect(state).toMatchObject({ isCutOff: true, step: 'read' });
    await state.heal();
    expect(state).toMatchObject({
      isCutOff: false,
      step: 'enter',
      valueField: 'عنوان تازه',
      message: undefined,
    });
    // The cut-off is over, so this second heal does nothing. Healing must never turn into writing
    // without a confirmation.
    await state.heal();
    expect(result).toBeUndefined();
  });

  test('that somebody else has changed takes the place of the typed one', async () => {
    const state = await openTitle();
    await fill(state, 'عنوان تازه');
    office.shop.catalog.change(office.product, { name: 'عنوان همکار' });
    // The first press tries to write over the colleague's title and fails; the second reads. As
    // the title differs from the one the entry began with, it replaces what was typed.
    await state.proceed();
    await state.proceed();
    expect(state).toMatchObject({ step: 'enter', loadedTitle: 'عنوان همکار', valueField: 'عنوان همکار' });
    expect(office.title).toBe('عنوان همکار');
  });

  test('has no editor any more for who has signed out, whatever the shop still answers', async () => {
    const state = await openTitle();
    await fill(state, 'عنوان تازه');
    // Signing out after the answer has come but before the editor sees it shows that the right is
    // checked again after waiting, and that the dialog is not closed as a success.
    phone.onRequest = async (_, ask) => {
      const answer = await ask();
      await phone.auth.logout();
      return answer;
    };
    await state.proceed();
    expect(state).toMatchObject({ allowed: false, busy: false });
    expect(result).toBeUndefined();
  });
});
