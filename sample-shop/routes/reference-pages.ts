/*
 * Registers three GET routes and answers them with small Persian HTML pages or an empty redirect.
 * The catch-all page links to the other two routes, so its links lead to a second page here, or by
 * a redirect to an outside address. Both pages get their frame from one helper at the end.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { type Answer, emptyAnswer, htmlAnswer } from '../http/answer.ts';
import type { Shop } from '../shop.ts';

const elsewhere = 'https://elsewhere.example/';

/** A maker's site with documents on its parts. It tries everything that such a document must not be able to do. */
export function referencePages({ router }: Shop): void {
  // The last argument lists the hosts that the route is registered for.
  const add = (path: string, answer: () => Answer) => router.add('GET', path, answer, ['reference']);
  // The link to this path stays on the site and only the answer leads away, so the link's address
  // alone does not show where it ends.
  add('/astray', () => emptyAnswer(302, { location: elsewhere }));
  add('/next', () => page('صفحهٔ دوم', '<p>ادامهٔ راهنما.</p>'));
  // The paragraph with the id "script" says that the script has not run, and the script's first
  // statement overwrites it. The page itself thus shows whether scripts were allowed.
  add('/*', () =>
    page(
      'راهنمای سازنده',
      `<p>ولتاژ کار ۳٫۳ ولت است.</p>
<p><a href="/next">صفحهٔ بعد</a></p>
<details><summary>آزمایش نمایشگر</summary>
<p><a href="${elsewhere}">سایت دیگر</a></p>
<p><a href="/astray">سایت دیگر پس از یک گام</a></p>
<p><a href="${elsewhere}" target="_blank">پنجرهٔ دیگر</a></p>
<p><a href="/My-Account/">حساب در همین سایت</a></p>
<p><a href="https://${buildSettings.storeHost}/my-account/">حساب فروشگاه</a></p>
<form action="/login" method="post"><input name="password" type="password" aria-label="رمز"><input name="file" type="file"><button>ورود</button></form>
<p id="script">برنامهٔ صفحه اجرا نشده است.</p></details>
<script>
document.getElementById('script').textContent = 'برنامهٔ صفحه اجرا شد!';
navigator.geolocation.getCurrentPosition(() => undefined);
window.open('${elsewhere}');
top.location = '${elsewhere}';
</script>`,
    ),
  );
}

/**
 * Title and body go into the markup as they are, so callers pass finished HTML.
 */
function page(title: string, body: string): Answer {
  return htmlAnswer(`<!doctype html><html lang="fa" dir="rtl"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${title}</title>
<style>body{font:16px/1.9 Vazirmatn,Tahoma,sans-serif;margin:0 auto;max-width:640px;padding:24px 16px;color:#17324d;background:#fff}
h1{font-size:20px}a{color:#14549c}input,button{font:inherit;max-width:100%}</style></head>
<body><h1>${title}</h1>${body}</body></html>`);
}
