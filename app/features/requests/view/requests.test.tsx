/*
 * Drives the request form in a browser, from the first field to the receipt, by the labels and
 * button names that a shopper sees. Each test starts with openPage, which builds a test platform,
 * may put a form of the test's own in place of the shop's, and opens the page without waiting for
 * it. From there the tests press and fill their way through three steps: the fields, the file and
 * notes, and the summary with the contact details. Some also change what lies around the form: the
 * height of the viewport, answers that get lost, or the stack of pages.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { Page } from '../../../app-state/page.ts';
import type { JsonObject } from '../../../base/json.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';

/** Opens a page of a new shopper; the form may be one that the sample shop would never make. */
async function openPage(page: Page, form?: JsonObject, heals = false) {
  const phone = await createBrowserTestPlatform({
    account: 'new',
    channels: {
      'ir.zelvora.app/files': {
        pickRequestFile: async () => {
          // `platform` is declared only after this object is built. That works because the handler
          // runs when a file is picked; a call during the set-up would throw a ReferenceError.
          const path = `${platform.files.directories.support}/request-attachments/1.zip`;
          // Puts 100,000 zero bytes at the very path that is handed back, so the path leads to a
          // real file. Its name on disk, 1.zip, differs from the shown one, board.zip.
          await platform.files.write(path, new Uint8Array(100_000));
          return { path, name: 'board.zip' };
        },
      },
    },
  });
  const { platform } = phone;
  if (form) {
    const { http } = platform;
    // Taken before the spy is set, or the mock would call itself without end. Binding keeps `this`
    // for the real method.
    const send = http.send.bind(http);
    vi.spyOn(http, 'send').mockImplementation(async (request) => {
      // Only an address that ends in /forms is answered here; all other requests go on to the real
      // send.
      if (!request.url.endsWith('/forms')) return send(request);
      const body = new TextEncoder().encode(JSON.stringify({ forms: [form] }));
      const headerList = [['content-type', 'application/json']] as const;
      // A generator can be read only once, so each call makes its own, and a second request for
      // the forms gets a full body too.
      const chunks = (async function* () {
        yield body;
      })();
      return {
        status: 200,
        reason: '',
        headers: new Map(headerList),
        headerList,
        body: chunks,
        cancel: () => undefined,
      };
    });
  }
  const { screen, stack, device, host, pages } = await openHub(phone, { heals });
  void pages.open(page);
  // Exact, because «ادامه» is also a part of «بررسی و ادامه ارسال», and a loose match could find
  // both.
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
  return { screen, stack, device, host, press };
}

test('what is typed stays in sight over the keyboard of a phone held across', async () => {
  const { screen } = await openPage({ kind: 'requestForm', form: 'pcb' });
  const field = screen.getByLabelText(/^تعداد \*/);
  await field.click();
  await page.viewport(640, 170);
  // Registered as soon as the size has changed, so that the next test gets the usual viewport back
  // even when this one fails.
  onTestFinished(() => page.viewport(360, 780));
  const input = field.element() as HTMLElement;
  input.scrollIntoView({ block: 'center' });
  const { x, top, bottom } = input.getBoundingClientRect();
  // elementFromPoint gives the topmost element, so a bar lying over the field would be found in
  // its stead. The points lie 2 pixels inside the upper and lower edge, which catches a field that
  // is covered only in part.
  for (const y of [top + 2, bottom - 2]) expect(document.elementFromPoint(x + 20, y)).toBe(input);
  // Once the field has lost the focus, the button that leads on must be in sight even at this low
  // height.
  input.blur();
  await expect.element(screen.getByRole('button', { name: 'ادامه' })).toBeVisible();
});

test('who presses on at one place never goes back', async () => {
  const { screen, press } = await openPage({ kind: 'requestForm', form: 'foreign' });
  onTestFinished(() => page.viewport(360, 780));
  const button = (name: string) => screen.getByRole('button', { name, exact: true });
  const placeOf = (name: string) => {
    // Offsets count from the offset parent and leave out transforms, so neither scrolling nor a
    // moving step changes them. The height of the button isn't compared.
    const { offsetLeft, offsetTop, offsetWidth } = button(name).element() as HTMLElement;
    return [offsetLeft, offsetTop, offsetWidth];
  };
  for (const height of [780, 500]) {
    await page.viewport(360, height); // the lower one is what a keyboard leaves
    await expect.element(button('ادامه')).toBeVisible();
    await expect.element(button('مرحله قبل')).not.toBeInTheDocument();
    const first = placeOf('ادامه');
    await press('ادامه');
    // The way back is missing on the first step, so its coming proves that the second step is
    // there. Without the wait the button could be measured on the step that is being left.
    await expect.element(button('مرحله قبل')).toBeVisible();
    expect(placeOf('ادامه')).toEqual(first);
    await press('ادامه');
    await expect.element(screen.getByText('خلاصه درخواست')).toBeVisible();
    // On the last step the button has another name but must lie where «ادامه» lay, so that a thumb
    // needn't move.
    expect(placeOf('تأیید و ثبت درخواست')).toEqual(first);
    // Two steps back from the summary lead to the first step, where the second round expects no
    // way back.
    await press('مرحله قبل');
    await press('مرحله قبل');
  }
});

test('a fault of the first step is found from the last one, and lost answers make one request', async () => {
  const { screen, stack, host, press } = await openPage({ kind: 'requestForm', form: 'pcb' });
  const layers = screen.getByRole('combobox', { name: 'تعداد لایه‌ها' });
  await expect.element(layers).toBeVisible();
  expect(layers.element().textContent).toBe('دو لایه'); // what a screen reader takes for the value
  // Only the length is given. The missing width doesn't stop the way forward; it comes up when the
  // request is to be sent.
  await screen.getByLabelText(/^طول برد/).fill('۸۰');
  await press('ادامه');
  await press('انتخاب فایل');
  await expect.element(screen.getByText('board.zip')).toBeVisible();
  await press('ادامه');
  await screen.getByLabelText(/^نام و نام خانوادگی/).fill('سارا');
  await screen.getByLabelText(/^شماره همراه/).fill('09120000001');
  // Typed with Latin digits, shown with Persian ones.
  await expect.element(screen.getByLabelText(/^شماره همراه/)).toHaveValue('۰۹۱۲۰۰۰۰۰۰۱');
  await screen.getByRole('checkbox').click();
  await press('تأیید و ثبت درخواست');
  // The message of the fault is itself a button. Pressing it leads from the third step to the
  // first and puts the focus in the empty field.
  await press('این بخش را تکمیل کنید.');
  await expect.element(screen.getByLabelText(/^عرض برد/)).toHaveFocus();
  await expect.element(screen.getByLabelText(/^عرض برد/)).toHaveAttribute('aria-invalid', 'true');
  await screen.getByLabelText(/^عرض برد/).fill('50');
  await press('ادامه');
  await press('ادامه');
  // Back leads through the steps, not out of the form.
  expect(stack.maybePop()).toBe(true);
  await expect.element(screen.getByText('2 از 3 · فایل و توضیحات')).toBeVisible();
  await press('ادامه');
  // Set up before the press, because the sending begins with it. Two answers are to be lost.
  for (let tries = 2; tries > 0; tries--) await host.network.loseNextAnswer('/requests');
  await press('تأیید و ثبت درخواست');
  // While the outcome is open the steps can still be visited, and the file step shows how far the
  // upload is.
  await press('ویرایش فایل و توضیحات');
  await expect.element(screen.getByRole('progressbar', { name: 'بارگذاری فایل' })).toBeVisible();
  await press('بررسی و ادامه ارسال');
  await expect.element(screen.getByText('درخواست شما ثبت شد')).toBeVisible();
  await expect.element(screen.getByText(/^PCB-/)).toBeVisible();
});

test('whoever has sent a request is told so, beside its code', async () => {
  const { screen, press } = await openPage({ kind: 'requestForm', form: 'foreign' });
  await screen.getByLabelText('پارت‌نامبر').fill('LM358');
  await press('ادامه');
  await press('ادامه');
  await screen.getByLabelText(/^نام و نام خانوادگی/).fill('سارا');
  await screen.getByLabelText(/^شماره همراه/).fill('09120000001');
  await screen.getByRole('checkbox').click();
  await press('تأیید و ثبت درخواست');
  // The two texts differ in wording, so neither search can match the other's element.
  await expect.element(screen.getByText('درخواست ثبت شد.')).toBeVisible();
  await expect.element(screen.getByText('درخواست شما ثبت شد')).toBeVisible();
});

test('once it is known what has become of a request, nothing over its receipt asks to find out', async () => {
  // `undefined` keeps the sample shop's own form. Nothing is pressed after the warning in this
  // test: the receipt has to come by itself.
  const { screen, host, press } = await openPage({ kind: 'requestForm', form: 'foreign' }, undefined, true);
  await screen.getByLabelText('پارت‌نامبر').fill('LM358');
  await press('ادامه');
  await press('ادامه');
  await screen.getByLabelText(/^نام و نام خانوادگی/).fill('سارا');
  await screen.getByLabelText(/^شماره همراه/).fill('09120000001');
  await screen.getByRole('checkbox').click();
  for (let tries = 2; tries > 0; tries--) await host.network.loseNextAnswer('/requests');
  await press('تأیید و ثبت درخواست');
  const warning = screen.getByText('نتیجه ثبت درخواست را بررسی کنید.');
  await expect.element(warning).toBeInTheDocument();
  // Under a mouse it would stay. Moved from here, since the message may not wait for a hand from outside.
  warning.element().dispatchEvent(new PointerEvent('pointermove', { bubbles: true, pointerType: 'mouse' }));
  await expect.element(screen.getByText('درخواست شما ثبت شد')).toBeVisible();
  await expect.element(warning).not.toBeInTheDocument();
});

test('a part that was taken away can come back until something is written or another page is opened', async () => {
  const { screen, stack, device, press } = await openPage({ kind: 'requestForm', form: 'foreign' });
  device.change({ accessibleNavigation: true }); // the way back stays until it is taken
  await screen.getByLabelText('پارت‌نامبر').fill('LM358');
  await press('حذف قطعه 1');
  // The offer to bring the part back outlives a change of step: it is taken on the second step,
  // and the part is found again on the first.
  await press('ادامه');
  await press('بازگردانی');
  await press('مرحله قبل');
  await expect.element(screen.getByLabelText('پارت‌نامبر')).toHaveValue('LM358');
  await press('حذف قطعه 1');
  // A locator searches anew at each use, so this one also finds the button that a later removal
  // brings up.
  const wayBack = screen.getByRole('button', { name: 'بازگردانی' });
  await expect.element(wayBack).toBeVisible();
  // Adding a part counts as writing, which ends the offer. The next removal makes a new one.
  await press('افزودن قطعه');
  await expect.element(wayBack).not.toBeInTheDocument();
  await press('حذف قطعه 1');
  await expect.element(wayBack).toBeVisible();
  void stack.push({ view: () => 'سفارش' });
  await expect.element(wayBack).not.toBeInTheDocument();
});

test('a form that nobody has foreseen can still be filled in', async () => {
  // Each entry breaks an expectation: an unknown type, a key used twice, a minimum above the
  // maximum with a negative step, a negative length, a choice without options, a list inside a
  // list under the same key, 200 fields in a row, and a list without fields.
  const fields: JsonObject[] = [
    { key: 'hologram', type: 'hologram', label: 'تازه', required: true },
    { key: 'hologram', type: 'number', label: 'همان', min: 9, max: 3, step: -1 },
    { key: 'short', label: 'کوتاه', max_length: -5 },
    { key: 'none', type: 'select', label: 'بی‌گزینه' },
    { key: 'faces', label: 'شکلک', max_length: 3 },
    {
      key: 'items',
      type: 'items',
      label: 'فهرست',
      fields: [{ key: 'items', type: 'items', label: 'فهرست درونی', fields: [{ key: 'name' }] }],
    },
    ...Array.from({ length: 200 }, (_, index) => ({ key: `field${index}`, label: `بخش ${index}` })),
    { key: 'notes', type: 'items', label: 'یادداشت' },
  ];
  const { screen, press } = await openPage(
    { kind: 'requestForm', form: 'pcb' },
    { id: 'pcb', revision: '1', fields, upload: 5, rules: [] },
  );
  // The star marks a required field. «بخش 199» is the last of the 200, as they count from 0.
  for (const label of ['تازه *', 'کوتاه', 'فهرست درونی', 'بخش 199']) {
    const field = screen.getByLabelText(label, { exact: true });
    await field.fill('متن');
    await expect.element(field).toHaveValue('متن');
  }
  const faces = screen.getByLabelText('شکلک');
  // Each of these faces takes two UTF-16 units. A limit of 3 must keep three whole faces, which is
  // six units, and not cut the second one in half.
  await faces.fill('😀😁😂😃');
  await expect.element(faces).toHaveValue('😀😁😂');
  await press('ادامه');
  await press('ادامه');
  await expect.element(screen.getByText('خلاصه درخواست')).toBeVisible();
});
