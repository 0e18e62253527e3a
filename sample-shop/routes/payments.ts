/*
 * Plays the payment gateway for the shop. The GET page finds an order by its payment address and
 * shows a form; the form's POST records the order as paid or failed and sends the browser on to
 * the order's return_url. The remaining gateway routes each stage a failure, such as silence, a
 * dropped connection or a redirect to another host. The landing page for the return is registered
 * here too, without the 'payments' restriction.
 */
import { objectMap, textForm } from '../../app/base/json.ts';
import { escapeHtml } from '../catalog/description.ts';
import { type Answer, emptyAnswer, htmlAnswer } from '../http/answer.ts';
import type { ShopRequest } from '../http/shop-request.ts';
import { paymentHost, untrustedPaymentHost } from '../payment-hosts.ts';
import type { Shop } from '../shop.ts';

/**
 * Formats amounts with Persian digits and grouping, so 129500 becomes ۱۲۹٬۵۰۰.
 */
const money = new Intl.NumberFormat('fa');

/** Everything that can go wrong on such a page. */
const faults = `<details><summary>خطاهای درگاه</summary>
<p><a href="/wait">پاسخی نمی‌آید</a></p>
<p><a href="/break">ارتباط قطع می‌شود</a></p>
<p><a href="#" onclick="addFrame('/break')">ارتباط یک قاب قطع می‌شود</a></p>
<p><a href="https://${untrustedPaymentHost}/">گواهی نامعتبر</a></p>
<p><a href="https://elsewhere.example/">نشانی دیگر</a></p>
<p><a href="/leave">نشانی دیگر پس از چند گام</a></p>
<p><a href="#" onclick="location = 'https://elsewhere.example/'">نشانی دیگر خودبه‌خود</a></p>
<script>
  function addFrame(address) {
    const frame = document.createElement('iframe');
    frame.title = address;
    frame.src = address;
    const note = document.createElement('p');
    frame.onload = () => { note.textContent = \`قاب \${address} آمد.\`; };
    document.body.append(frame, note);
  }
</script></details>`;

/** The bank on whose page orders are paid. It can do all that a bank can do wrong. */
export function paymentRoutes(shop: Shop): void {
  const { orders, router } = shop;
  // Orders are looked up by their full payment address, so it is rebuilt from the fixed host and
  // the path of the request.
  const find = ({ path }: ShopRequest) => orders.findByPayment(`https://${paymentHost}${path}`);
  const unknown = () =>
    page('این پرداخت پیدا نشد', '<p>شاید سفارش پیش از این پرداخت شده باشد. به برنامه برگردید.</p>');

  router.add(
    'GET',
    '/pay/:key',
    (request) => {
      const order = find(request);
      if (!order) return unknown();
      // A failed order still gets the form, with a line about the earlier attempt, so the shopper
      // can try again.
      const { number, total, status } = order;
      return page(
        'درگاه پرداخت نمونه',
        `<p>سفارش ${escapeHtml(textForm(number))} · <b>${money.format(Number(total))} تومان</b></p>
${status === 'failed' ? '<p>پرداخت قبلی ناموفق بود.</p>' : ''}
<form method="post"><button name="answer" value="pay">پرداخت</button>
<button name="answer" value="refuse" class="quiet">انصراف</button></form>
${faults}`,
      );
    },
    ['payments'],
  );

  router.add(
    'POST',
    '/pay/:key',
    async (request) => {
      const order = find(request);
      if (!order) return unknown();
      // Anything but exactly "pay" counts as a refusal, a missing answer included.
      const isPaid = (await request.form()).get('answer') === 'pay';
      orders.change(
        Number(order.id),
        isPaid ? { status: 'processing', payment: { status: 'paid' } } : { status: 'failed' },
      );
      // Status 303 makes the browser fetch the next page with GET, so reloading that page does not
      // post the payment again.
      return emptyAnswer(303, { location: textForm(objectMap(order.payment).return_url) });
    },
    ['payments'],
  );

  // Shows the fault links without an order. In the replacement "$&" stands for the matched text,
  // which turns "<details" into "<details open". The addFrame function comes from the script
  // inside faults, so the frame link depends on that block being on the page.
  router.add(
    'GET',
    '/try',
    () =>
      page(
        'آزمایش درگاه',
        `<p><a href="/try?from=2">ادامه</a></p><p><a href="#" onclick="addFrame('/frame')">قاب</a></p>${faults.replace('<details', '$& open')}`,
      ),
    ['payments'],
  );
  const leave = () => emptyAnswer(302, { location: 'https://elsewhere.example/' });
  // The first hop stays on the same host and only the second, from /left, goes elsewhere, so a
  // client has to check every redirect to notice it.
  router.add('GET', '/leave', () => emptyAnswer(302, { location: '/left' }), ['payments']);
  router.add('GET', '/left', leave, ['payments']);
  // The promise never settles, so this handler never produces an answer.
  router.add('GET', '/wait', () => new Promise<Answer>(() => undefined), ['payments']);
  router.add(
    'GET',
    '/break',
    () => ({ ...emptyAnswer(200), stream: (response) => void response.destroy() }),
    ['payments'],
  );
  for (const method of ['GET', 'POST']) router.add(method, '/*', unknown, ['payments']);
  router.add('GET', '/checkout/order-received', () =>
    page('بازگشت به فروشگاه', '<p>نتیجهٔ پرداخت در برنامه، زیر سفارش شما است.</p>'),
  );
}

/**
 * Title and body go into the markup as they are, so callers must escape values first, as the
 * payment page does with the order number.
 */
function page(title: string, body: string): Answer {
  return htmlAnswer(`<!doctype html><html lang="fa" dir="rtl"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body{font:16px/1.9 Vazirmatn,Tahoma,sans-serif;margin:0 auto;max-width:420px;padding:24px 16px;color:#17324d;background:#fff}
h1{font-size:20px}button{display:block;width:100%;margin:8px 0;padding:12px;font:inherit;border-radius:12px;border:1px solid #17694a;background:#17694a;color:#fff}
.quiet{background:#fff;color:#17694a}details{margin-top:40px;color:#5c6f80}a{color:#14549c}</style></head>
<body><h1>${title}</h1>${body}</body></html>`);
}
