/*
 * Plays two whole sign-ins in the browser against a test store: one for a known phone, one for a
 * phone that still needs an account. The steps build on each other, so each waits for the focus or
 * text that the step before should bring. The codes come from the test host, since every sign-in
 * has its own.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';

test('whoever wants to see her orders signs in first, by keyboard alone, and then sees them', async () => {
  const { screen, goTo, host } = await openStore();
  await goTo('حساب من');
  await screen.getByRole('button', { name: /^سفارش‌های من/ }).click();
  const phone = screen.getByRole('textbox', { name: 'شماره همراه' });
  await phone.click();
  await userEvent.keyboard('+989120000001');
  // The international form is rewritten while typing: +98 becomes a leading zero and the digits
  // turn Persian.
  await expect.element(phone).toHaveValue('۰۹۱۲۰۰۰۰۰۰۱');
  await userEvent.keyboard('{Enter}');

  // The group says what the digits are for.
  const code = screen.getByRole('group', { name: 'کد ورود را وارد کنید' });
  const cell = (place: string) => code.getByRole('textbox', { name: `رقم ${place} از ۶` });
  await expect.element(cell('۱')).toHaveFocus();
  // Mixes Persian and Latin digits with keys that must not enter anything.
  await userEvent.keyboard('{ArrowLeft}۱۲x{ArrowRight}3{Backspace}{Backspace}{Backspace}');
  // The letter and the arrows have changed nothing, and the deletions went back from cell to cell.
  await expect.element(cell('۲')).toHaveFocus();
  const right = await host.codeFor('+989120000001');
  // Must differ from the right code whatever the host gave out: if that is 111111, 222222 is typed
  // instead.
  const wrong = right === '111111' ? '222222' : '111111';
  await userEvent.keyboard(`{ArrowLeft}${wrong}{Enter}`);
  await expect.element(screen.getByRole('alert')).toBeVisible();
  // After a refusal the focus is back at the start, so the next code can be typed without the
  // pointer.
  await expect.element(cell('۱')).toHaveFocus();
  await userEvent.keyboard(`${right}{Enter}`);
  await expect.element(screen.getByText('وارد حساب شدید.')).toBeVisible();
  // She lands on the orders she first asked for, not merely on a signed-in page.
  await expect.element(screen.getByRole('button', { name: /در انتظار بررسی/ }).first()).toBeVisible();
});

test('a phone that the shop does not know opens an account, once everything is filled in as it should be', async () => {
  const { screen, goTo, host, hub } = await openStore({ shop: 'own' });
  await goTo('حساب من');
  await screen.getByRole('button', { name: 'ورود به حساب کاربری' }).click();
  await screen.getByRole('textbox', { name: 'شماره همراه' }).fill('09127654321');
  await screen.getByRole('button', { name: 'دریافت کد ورود' }).click();
  await expect.element(screen.getByRole('textbox', { name: 'رقم ۱ از ۶' })).toHaveFocus();
  // As the phone fills it in: the whole code in the first cell.
  await screen.getByRole('textbox', { name: 'رقم ۱ از ۶' }).fill(await host.codeFor('+989127654321'));
  await screen.getByRole('button', { name: 'تأیید و ورود' }).click();
  // The code was right, but the phone has no account, so the registration step comes up and takes
  // the focus.
  await expect.element(screen.getByRole('group', { name: 'شماره شما تأیید شد' })).toHaveFocus();

  const create = screen.getByRole('button', { name: 'ایجاد حساب و ورود' });
  const username = screen.getByRole('textbox', { name: 'نام کاربری' });
  const consent = screen.getByRole('checkbox', { name: 'می‌خواهم بدون گذرواژه وارد شوم' });
  await username.fill('ni۱');
  // The Persian digit is turned into a Latin one on entry, while a leading digit, tried next,
  // stays and brings an error.
  await expect.element(username).toHaveValue('ni1');
  await username.fill('1ni');
  await expect.element(username).toHaveAccessibleDescription(/با حرف انگلیسی شروع شود/);
  await username.fill('niloofar');
  await screen.getByRole('textbox', { name: 'نام نمایشی' }).fill('نیلوفر');
  await consent.click();
  await screen.getByRole('checkbox', { name: 'شرایط حساب را می‌پذیرم' }).click();
  // The second click clears the box again; only now, with the field touched, does its error
  // appear.
  await consent.click();
  await expect.element(screen.getByText('ورود بدون گذرواژه را تأیید کنید.')).toBeVisible();
  // All else is filled in by now, so the missing consent alone keeps the button disabled.
  await expect.element(create).toBeDisabled();
  await consent.click();
  await create.click();
  await expect.element(screen.getByRole('heading', { name: 'سلام، نیلوفر' })).toBeVisible();
  expect(hub.auth.phoneVerified).toBe(true);
});
