/*
 * Serves a small chat page on which a pending sign-in is answered. A GET finds the login by its
 * start value and shows a form; the form posts to the same path, and the answer goes to the shared
 * bots state, which settles the login. What the page says depends on the comparison code: with
 * one, the person confirms that it matches; without one, they ask for a code to type into the
 * application.
 */
import { textForm } from '../../app/base/json.ts';
import { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';
import { escapeHtml } from '../catalog/description.ts';
import { type Answer, htmlAnswer, refusal } from '../http/answer.ts';
import type { Shop } from '../shop.ts';
import type { BotLogin } from '../state/messenger-bots.ts';

const path = '/_bot/:messenger';

/** Stand-in for the chat with the shop's bot in a messenger. Whoever opens the page chooses whose messenger it is. */
export function botPages(shop: Shop): void {
  const { accounts, bots, router } = shop;
  // A function rather than a list, so each page view sees the accounts as they are then. An
  // account without a phone can not be chosen.
  const persons = () => accounts.all.filter(({ phone }) => phone !== null);

  router.add('GET', path, (request) => {
    const messenger = NativeMessenger.values.find(({ name }) => name === request.params.messenger);
    const login = bots.visited(request.query.get('start') ?? '');
    if (!request.isLocal || !messenger) return refusal(404, 'not_found');
    // A login that is unknown, already answered, over or meant for another messenger ends in the
    // same greeting, so reloading the page after an answer does not ask again.
    if (!login || login.messenger !== messenger || login.state !== 'pending' || bots.isOver(login)) {
      return chat(messenger, '<p>سلام! برای ورود به فروشگاه، از برنامهٔ زلورا شروع کنید.</p>');
    }
    // The name is escaped because it goes into markup. The phone is shown in its national form:
    // +98912… becomes 0912….
    const options = persons().map(
      ({ account, name, phone }) =>
        `<option value="${textForm(account)}">${escapeHtml(textForm(name))} · ${textForm(phone).replace('+98', '0')}</option>`,
    );
    return chat(
      messenger,
      `${question(login)}<form method="post"><input type="hidden" name="start" value="${login.start}">
<label>این پیام‌رسان مال کیست؟ <select name="account">${options.join('')}</select></label>${buttons(login)}</form>`,
    );
  });

  router.add('POST', path, async (request) => {
    const form = await request.form();
    const login = bots.visited(form.get('start') ?? '');
    if (!request.isLocal || !login) return refusal(404, 'not_found');
    // A refusal is passed on as an undefined account; a yes carries the number picked in the form.
    const account = form.get('answer') === 'no' ? undefined : Number(form.get('account'));
    // The call also settles the login object found above. If it returns a code, the code is shown;
    // if not, the state, read only after the call, tells approval from refusal.
    const code = bots.answer(login.start, account);
    if (code)
      return chat(login.messenger, `<p>کد ورود شما:</p><code>${code}</code><p>آن را در برنامه بنویسید.</p>`);
    const isApproved = login.state === 'approved';
    return chat(login.messenger, isApproved ? '<p>تأیید شد. به برنامه برگردید.</p>' : '<p>وارد نشدید.</p>');
  });
}

function question({ comparisonCode }: BotLogin): string {
  if (!comparisonCode) return '<p>برای ورود به فروشگاه یک کد می‌خواهید؟</p>';
  return `<p>کسی می‌خواهد وارد حساب فروشگاه شما شود. در برنامه همین کد را می‌بینید؟</p><code>${comparisonCode}</code>`;
}

function buttons({ comparisonCode }: BotLogin): string {
  const yes = comparisonCode ? 'بله، خودم هستم' : 'کد را بده';
  return `<p><button name="answer" value="yes">${yes}</button> <button name="answer" value="no">نه</button></p>`;
}

/**
 * The body goes into the page as markup, so callers must escape whatever text they put into it.
 */
function chat({ label }: NativeMessenger, body: string): Answer {
  return htmlAnswer(`<!doctype html><html lang="fa" dir="rtl"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>ربات زلورا در ${label}</title>
<style>body{font:16px/1.9 Vazirmatn,Tahoma,sans-serif;margin:0 auto;max-width:480px;padding:16px;background:#dfe8ee;color:#1d2733}
main{background:#fff;border-radius:4px 16px 16px;padding:8px 16px}code{display:block;font-size:28px;letter-spacing:4px;direction:ltr;text-align:center}
button,select{font:inherit;padding:8px 14px;border-radius:10px;border:1px solid #7a93a6;background:#fff}button[value=yes]{background:#14549c;color:#fff}</style>
<h1>ربات زلورا در ${label}</h1><main>${body}</main></html>`);
}
