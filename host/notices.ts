/*
 * Builds complete HTML pages as strings: messages for a browser that cannot go on into the
 * application, and views of the phone's notifications and widgets. Each exported function composes
 * its content, and sometimes extra markup for the head, and passes both to one shared template
 * that adds the styles and the embedded font. The template inserts what it gets unchanged, so
 * escaping has to happen before that call. The only state kept between calls is the font.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { persianDigits } from '../app/base/digits.ts';
import { type JsonObject, type JsonValue, objectList, objectMap, textForm } from '../app/base/json.ts';
import type { DeviceReport } from '../app/platform/contract.ts';
import { textScaler } from '../app/platform/text-scaler.ts';
import type { PhoneNotification } from './phone-notifications.ts';

const fontFile = join(import.meta.dirname, '../app/design/fonts/yekan-bakh-400.woff2');
let font: string | undefined;

/** For browsers that ask the network where a name below "localhost" leads. */
const unknownName = `<p>اگر مرورگر آن نشانی را پیدا نمی‌کند، نام‌هایی را که به <code>.localhost</code> ختم می‌شوند نمی‌شناسد. کروم، اج و فایرفاکس آن‌ها را می‌شناسند.</p>
    <p lang="en" dir="ltr">A browser that cannot find it does not know names that end in <code>.localhost</code>: Chrome, Edge and Firefox do.</p>`;

/** Leads a browser to the address, once it has shown that it knows such names; otherwise says what is wrong. */
export function openingNotice(address: string): string {
  // The script hides the page while it tries the address, so the message does not flash up when
  // all is well. With "no-cors" the fetch succeeds on any HTTP answer, even an error status, and
  // fails only when none comes. Without scripts the message and its link simply stay visible.
  return notice(
    `<h1>زلورا باز نشد</h1>
    ${unknownName}
    <a href="${address}">تلاش دوباره</a>`,
    `<script>
      document.documentElement.hidden = true;
      const address = '${address}';
      fetch(address, { mode: 'no-cors', credentials: 'omit' }).then(
        () => location.replace(address),
        () => { document.documentElement.hidden = false; },
      );
    </script>`,
  );
}

/** In a window that has left the application to a newer one. Its text grows with that of the phone. */
export function movedNotice(textSizes: DeviceReport['textSizes'] = []): string {
  // How much the phone enlarges normal text: if 16 becomes 20, the ratio is 1.25 and the root font
  // size 125%. The template gives its font sizes in rem, so they all follow.
  const size = textScaler(textSizes)(16) / 16;
  return notice(
    `<h1>زلورا در پنجرهٔ دیگری باز شد</h1>
    <p>برنامه فقط در یک پنجره کار می‌کند تا چیزی از سبد خرید گم نشود.</p>
    <a href="./">ادامه در همین پنجره</a>`,
    `<style>:root { font-size: ${size * 100}% }</style>`,
  );
}

/** To a browser that does not hold the key; it may do so and only not have said it, to a page that led here. */
export function keyNotice(isLedHere = false): string {
  // The refresh repeats the request at once, this time from this page and not from the one that
  // led here. The answer to that second request must not be asked for with true again, or the
  // browser would reload without end.
  return notice(
    `<h1>این نشانی کامل نیست</h1>
    <p>نشانی کامل را <code>npm start</code> هنگام شروع نوشته است؛ آن را از همان‌جا باز کنید.</p>
    <p lang="en" dir="ltr">Open the whole address that <code>npm start</code> printed: it holds the key.</p>
    ${unknownName}`,
    isLedHere ? '<meta http-equiv="refresh" content="0">' : '',
  );
}

/** The phone's own list of notifications, each of which can be tapped. */
export function phoneNotice(
  badge: number,
  shown: readonly PhoneNotification[],
  tapPage: string,
  switches: readonly { readonly order: string; readonly text: string }[],
): string {
  // The pressed button alone decides what is posted: "update" with an order here, "id" for a
  // notification below. Both go to the same page, which can tell them apart by the field's name.
  const updates = switches.map(
    ({ order, text }) =>
      `<form method="post" action="${tapPage}"><button name="update" value="${order}">${text}</button></form>`,
  );
  // The browser turns the escaped signs back when it reads the attribute, so the id is posted
  // exactly as it was.
  const rows = shown.map(
    ({ id, text }) =>
      `<form method="post" action="${tapPage}"><button name="id" value="${escaped(id)}">${escaped(text)}</button></form>`,
  );
  // Reloading every three seconds keeps the list current without a script. An empty list joins to
  // an empty string, which is why "||" brings in the sentence that there is nothing.
  return notice(
    `<h1>اعلان‌های گوشی</h1>
    <p>عدد روی نماد برنامه: ${persianDigits(String(badge))}</p>
    ${rows.join('\n') || '<p>اعلانی نیست.</p>'}
    <h1>به‌روزرسانی برنامه</h1>
    ${updates.join('\n')}`,
    '<meta http-equiv="refresh" content="3">',
  );
}

/** The phone's home screen with the application's widgets. */
export function widgetsNotice({ products, rates, orders, favorites, cart }: JsonObject): string {
  const { usd, usdDate, cny, cnyDate } = objectMap(rates);
  // Pairs of a title and its rows, each row a list of cells. Without rates that widget gets no
  // rows at all; with them it has two, even if single values are missing and stay blank.
  const widgets: readonly (readonly [string, readonly (readonly JsonValue[])[]])[] = [
    ['کالای روز', objectList(products).map(({ name = '', price = '' }) => [name, price])],
    [
      'نرخ ارز',
      rates
        ? [
            ['دلار', usd ?? '', usdDate ?? ''],
            ['یوان', cny ?? '', cnyDate ?? ''],
          ]
        : [],
    ],
    ['سفارش‌ها', lines(orders)],
    ['علاقه‌مندی‌ها', lines(favorites)],
    ['سبد خرید', lines(cart)],
  ];
  // A widget without rows would be a bare heading, so it is dropped; if none is left, the page
  // says so.
  const shown = widgets.filter(([, rows]) => rows.length > 0);
  return notice(
    `<h1>ویجت‌های صفحهٔ اصلی</h1>
    ${shown.map(([title, rows]) => widget(title, rows)).join('\n') || '<p>چیزی برای نمایش نیست.</p>'}`,
    '<meta http-equiv="refresh" content="3">',
  );
}

/**
 * The title goes in as it stands and has to be fixed text; only the cells are escaped.
 */
function widget(title: string, rows: readonly (readonly JsonValue[])[]): string {
  const texts = rows.map((row) => row.map((part) => `<span>${escaped(textForm(part))}</span>`).join(''));
  return `<section><h2>${title}</h2>${texts.map((text) => `<div>${text}</div>`).join('')}</section>`;
}

/**
 * Makes each entry a row of one cell: two orders give two rows. Anything but an array, also a
 * missing value, gives none, which hides the widget.
 */
function lines(value: JsonValue | undefined): readonly (readonly JsonValue[])[] {
  return Array.isArray(value) ? value.map((line) => [line]) : [];
}

function escaped(text: string): string {
  // One pass covers the ampersand too, so no reference is escaped twice. The single quote stays as
  // it is: attributes that hold such text need double quotes.
  return text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

/** A page that stands alone: who sees it may not have anything else from here. */
function notice(content: string, head = ''): string {
  // Read at the first notice and kept as base64 for the life of the process. If reading throws,
  // nothing is kept and the next notice tries again.
  font ??= readFileSync(fontFile, 'base64');
  return `<!doctype html>
<html lang="fa" dir="rtl">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <meta name="color-scheme" content="light dark">
    ${head}
    <link rel="icon" href="data:,">
    <title>زلورا</title>
    <style>
      @font-face { font-family: YekanBakh; src: url(data:font/woff2;base64,${font}) }
      :root { --page: #f2f6fc; --text: #10233f; --button: #1769e8; --on-button: #fff }
      @media (prefers-color-scheme: dark) {
        :root { --page: #151d2d; --text: #f5f5f7; --button: #82b4ff; --on-button: #141925 }
      }
      body {
        display: grid; gap: 16px; place-content: center; justify-items: center; box-sizing: border-box;
        min-height: 100vh; margin: 0; padding: 28px; background: var(--page); color: var(--text);
        font: 1rem/1.8 YekanBakh, sans-serif; text-align: center; text-wrap: balance;
      }
      main { display: contents }
      h1 { margin: 0; font-size: 1.25rem }
      section {
        box-sizing: border-box; width: min(420px, 100%); padding: 12px 16px; border-radius: 16px;
        background: color-mix(in srgb, var(--button) 10%, transparent); font-size: 0.875rem; text-align: start;
      }
      h2 { margin: 0 0 4px; font-size: 1rem }
      section div { display: flex; gap: 12px; justify-content: space-between }
      section span { unicode-bidi: isolate }
      section span + span { flex: none }
      p { max-width: 420px; margin: 0 }
      code { direction: ltr; unicode-bidi: isolate }
      button { font: inherit; cursor: pointer; border: 0 }
      a, button {
        margin-top: 8px; padding: 12px 24px; border-radius: 16px; background: var(--button);
        color: var(--on-button); font-weight: 700; text-decoration: none;
      }
    </style>
  </head>
  <body>
    <main>${content}</main>
  </body>
</html>
`;
}
