/*
 * Compares the full result of plainText, spaces and line feeds included, for each fragment. The
 * bare import binds no name and runs its module for the side effects alone.
 */
import { expect, test } from 'vitest';
import './html-text.ts';
import { plainText } from './plain-text.ts';

// Decoding happens once: "&amp;lt;" ends as "&lt;", because replaced text is not scanned again.
test.each([
  ['<p>برد <b>آردوینو</b></p>', 'برد آردوینو'],
  ['a<br>b', 'ab'],
  [' 5 < 7 &amp; 7 &gt; 5 ', ' 5 < 7 & 7 > 5 '],
  ['می&zwnj;شود &#1705;&#x6cc;', 'می‌شود کی'],
  ['&amp;lt;b&amp;gt;', '&lt;b&gt;'],
  ['R&<b>amp;D</b>', 'R&amp;D'],
  ['<img src=x onerror="alert(1)">عکس<!-- نه -->', 'عکس'],
  ['یک\r\nدو<br>\r\nسه', 'یک\nدو\nسه'],
  // What only the reader that knows everything can tell
  ['&check; &copy 2026 R&D AT&T &hearts;', '✓ © 2026 R&D AT&T ♥'],
  ['<a title="a > b" href=x>لینک</a><style>b{}</style>', 'لینکb{}'],
  ['&#150;&#0;', '–\ufffd'],
  ['متن <b>کوتاه</b> شده <s', 'متن کوتاه شده '],
  [3.5, '3.5'],
  [null, ''],
  [undefined, ''],
])('%j reads as %j', (html, text) => {
  expect(plainText(html)).toBe(text);
});
