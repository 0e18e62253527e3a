/*
 * Checks how a description in HTML becomes blocks, by writing the blocks as short lines and
 * comparing those. The first tables of cases cover ordinary markup, tables, sample programs and
 * links; the later tests cover directions, great depth and great length. The last ones hold the
 * limit on table places, which all tables of a description share.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import { Uri } from '../../base/uri.ts';
import { type DescriptionBlock, readDescription } from './description-blocks.ts';
import type { LinkRules, RichPart, RichText } from './rich-text.ts';

/**
 * Relative links without a base are expected to lead to this host.
 */
const shop = `https://${buildSettings.storeHost}`;

/** The blocks in short: one to a line, those inside another one in brackets. */
function outline(html: string, links: LinkRules = { baseUri: undefined }): string[] {
  return readDescription(html, links).blocks.map(sketch);
}

function sketch(block: DescriptionBlock): string {
  // Calls sketch again for the inner blocks, so quotes and list items may nest to any depth the
  // reader returns.
  const inside = (blocks: readonly DescriptionBlock[]) => `(${blocks.map(sketch).join(' ')})`;
  switch (block.kind) {
    case 'paragraph':
      return words(block.text);
    case 'heading':
      return `${'#'.repeat(block.level)} ${words(block.text)}`;
    case 'quote':
      return `quote ${inside(block.blocks)}`;
    case 'list':
      // A numbered list shows its first number, any other a bullet; each item stands in its own
      // brackets.
      return `${block.start ?? '•'} ${block.items.map(inside).join(' ')}`;
    case 'table': {
      const rows = block.rows.map((row) =>
        row
          .map(({ isHeading, text, columns, rows: height }) => {
            // Written only for a cell that covers more than one place: "2×1:" is two columns wide
            // and one row high.
            const size = columns * height > 1 ? `${columns}×${height}:` : '';
            // A place without text adds an empty string, so a row filled up at its end shows a
            // trailing "|".
            return `${isHeading ? '!' : ''}${size}${text ? words(text) : ''}`;
          })
          .join('|'),
      );
      return [`table ${block.columns}`, ...(block.caption ? [`"${block.caption}"`] : []), ...rows].join(
        ' / ',
      );
    }
    case 'code':
      // Quoting makes line feeds and spaces in the code visible in the expected line.
      return `code ${block.language ?? '?'} ${JSON.stringify(block.code)}`;
    case 'rule':
      return '---';
  }
}

function words({ parts }: RichText): string {
  const write = (part: RichPart): string => {
    switch (part.kind) {
      case 'text':
        return part.text;
      case 'break':
        return '↵';
      case 'code':
        return `\`${part.text}\``;
      case 'link':
        return `[${part.label}](${part.url})`;
      case 'emphasis':
        return `<${part.emphasis}>${part.parts.map(write).join('')}</>`;
    }
  };
  // Spaces at the ends are cut here, so these cases say nothing about them.
  return parts.map(write).join('').trim();
}

test.each<[string, string, string[]]>([
  ['text around a list', 'یک<ul><li>دو</li></ul>سه', ['یک', '• (دو)', 'سه']],
  ['blocks within blocks', '<div><section><p>a</p>b</section></div><hr>', ['a', 'b', '---']],
  ['what leaves nothing', '<p> </p><p><img src="x"></p><br><!-- a --><h2></h2><pre> </pre>', []],
  ['a picture with its caption', '<figure><img><figcaption>برد</figcaption></figure>', ['برد']],
  [
    'scripts and forms',
    '<script>a<b></script><form>b<p>c</p></form>d<style>e</style><svg><p>f</p></svg>',
    ['d'],
  ],
  ['headings', '<h1>a</h1><h6>b <em>c</em></h6>', ['# a', '###### b <em>c</>']],
  [
    'emphasis that adds up',
    '<p><b>a <i>b</i></b> <s>c</s>\n\t<u>d</u></p>',
    ['<strong>a <em>b</></> <del>c</> <u>d</>'],
  ],
  ['code among words', '<p>use <code>a<b>b</b>  c</code></p>', ['use `ab  c`']],
  ['a quote', '<blockquote><p>a</p><ul><li>b</li></ul></blockquote>', ['quote (a • (b))']],
  ['numbers that begin elsewhere', '<ol start="3"><li>a<li>b</ol>', ['3 (a) (b)']],
  ['a start that is no number', '<ol start="x"><li>a</li>text<p>b</p></ol>', ['1 (a)']],
  ['a list in a list', '<ul><li>a<ol><li>b</li></ol></li></ul>', ['• (a 1 (b))']],
  [
    'tags that were never closed',
    '<ul><li><b>a<li>b</ul><p>c<p>d<b>e',
    ['• (<strong>a</>) (b)', 'c', 'd<strong>e</>'],
  ],
  ['tags that were never opened', '</div>a</b></li>b', ['ab']],
])('%s', (_, html, blocks) => {
  // A list takes only its li elements, so words between the items are lost, and a start that is no
  // number counts as 1.
  expect(outline(html)).toEqual(blocks);
});

test.each<[string, string, string]>([
  ['short rows', '<tr><th>a<th>b<tr><td>1<td>2<td>3', 'table 3 / !a|!b| / 1|2|3'],
  ['rows without cells', '<tr></tr><tr><td>a</td></tr>', 'table 1 / a'],
  ['a caption', '<caption> پایه‌ها </caption><tbody><tr><td>a', 'table 1 / "پایه‌ها" / a'],
  [
    'a table in a cell, which is shown once',
    '<tr><td><table><caption>x</caption><tr><td>VCC<td>5V<tr><td>GND<td>0V</table><td>b',
    'table 2 / x↵VCC 5V↵GND 0V|b',
  ],
  ['blocks in a cell', '<tr><td><p>a</p><p>b</p><ul><li>c<li>d</ul>', 'table 1 / a↵b↵c↵d'],
  [
    'cells over several columns and rows',
    '<tr><th colspan=2>a<th rowspan=3>b<tr><td>1<td>2<tr><td>3',
    'table 3 / !2×1:a|!1×3:b / 1|2 / 3|',
  ],
  ['spans beyond the table', '<tr><td colspan=900>a<td rowspan=900>b<tr><td>c', 'table 3 / 2×1:a|1×2:b / c|'],
  ['a cell that was never closed', '<tr><td><p>a<td><b>b<tr><td>c', 'table 2 / a|<strong>b</> / c|'],
])('a table with %s', (_, rows, expected) => {
  // Spans are cut to the table: with two rows, a rowspan of 900 becomes 2. Places that no cell
  // covers are filled with empty ones, as in "3|", where the third column belongs to the tall cell
  // above.
  expect(outline(`<table>${rows}</table>`)).toEqual([expected]);
});

test('a table without cells shows nothing', () => {
  // readTable may find a table with no rows; it then leaves no block, not even its caption.
  expect(outline('<table><caption>a</caption><tr></tr></table>')).toEqual([]);
});

test.each<[string, string]>([
  ['<pre>\na &lt; b\n  c</pre>', 'code ? "a < b\\n  c"'],
  ['<pre>a<br>b<script>c</script><b>d</b></pre>', 'code ? "a\\nbd"'],
  ['<pre class="x"><span><code class="hljs language-js">a</code></span></pre>', 'code js "a"'],
  ['<pre lang="en" class="brush: cpp">a</pre>', 'code en "a"'],
  ['<pre data-language=" c++ " lang="en">a</pre>', 'code c++ "a"'],
  ['<pre data-language=" " lang="en">a</pre>', 'code ? "a"'],
  ['<div class="x Brush: python"><pre><code data-language="">a</code></pre></div>', 'code python "a"'],
])('the sample program %s', (html, expected) => {
  // Within one element data-language beats lang, and lang beats the class. A blank data-language
  // still hides the lang beside it, so the search moves on to the next element: from the code to
  // the pre, then to the parent, where "Brush: python" is found.
  expect(outline(html)).toEqual([expected]);
});

test.each<[string, string]>([
  ['<a href="/product/x/">x</a>', `[x](${shop}/product/x/)`],
  [
    '<a href="https://maker.example:8443/a.pdf"> data <b>sheet</b> </a>',
    '[data sheet](https://maker.example:8443/a.pdf)',
  ],
  ['<a href="/برد نو/">a</a>', `[a](${shop}/%D8%A8%D8%B1%D8%AF%20%D9%86%D9%88/)`],
  ['<p>a<a href="https://maker.example/"></a></p>', 'a[maker.example](https://maker.example/)'],
  ['<a href="#top">a</a>', 'a'],
  ['<a name="x">a</a>', 'a'],
  ['<a href="http://maker.example/">a</a>', 'a'],
  ['<a href="https://me@maker.example/">a</a>', 'a'],
  ['<a href="https:\\\\maker.example">a</a>', 'a'],
  ['<a href="javascript:alert(1)">a</a>', 'a'],
  ['<a href="https://h:99999/">a</a>', 'a'],
])('the link %s', (html, expected) => {
  // A target that is refused leaves its words as plain text. A link without words is labelled with
  // its host.
  expect(outline(html)).toEqual([expected]);
});

test('a link around a picture leads there beside words, and leaves nothing by itself', () => {
  const link = '<a href="https://maker.example/a.jpg"><span><img src="a.jpg"></span></a>';
  // The first paragraph has no words at all, so its run is dropped before any link is made. In the
  // second the "a" keeps the run, and the picture link gets its host as label.
  expect(outline(`<p>${link}</p><p>${link} a</p>`)).toEqual([
    '[maker.example](https://maker.example/a.jpg) a',
  ]);
});

test('relative links lead from the page of the product', () => {
  const links = { baseUri: Uri.parse(`${shop}/product/relay/`) };
  // The base ends in a slash, so ".." climbs from /product/relay/ to /product/.
  expect(outline('<a href="../x?a=1">a</a>', links)).toEqual([`[a](${shop}/product/x?a=1)`]);
});

test('each text has the direction of its own words, and the whole that of its first Persian ones', () => {
  const directions = (html: string) => {
    const { direction, blocks } = readDescription(html, { baseUri: undefined });
    // A block that isn't a paragraph would give false here and fail the comparison.
    return [direction, ...blocks.map((block) => block.kind === 'paragraph' && block.text.direction)];
  };
  // Persian digits alone leave a text running left to right, while one Persian word turns it, even
  // behind a Latin one.
  expect(directions('<p>ESP32 board, ۳٫۳ V</p><p>ESP32 برد</p>')).toEqual(['rtl', 'ltr', 'rtl']);
  expect(directions('<p>ESP32 board</p>')).toEqual(['ltr', 'ltr']);
});

test('what lies too deep is read as plain text, however deep it is', () => {
  // Far deeper than calls can safely be nested; the block reader calls itself for each div, so the
  // tree it gets must be shallower.
  const depth = 20_000;
  const html = `<p>a</p>${'<div>'.repeat(depth)}<p>b</p><script>x</script><p><a href="/y">c</a></p>${'</div>'.repeat(depth)}d`;
  // The deep paragraphs run together as "b c", without the link and the script. The "d" behind the
  // closing tags is a block of its own again.
  expect(outline(html)).toEqual(['a', 'b c', 'd']);
});

test.each([
  ['a table of 90,000 cells', `<table>${'<tr><td>a<td>b<td>c'.repeat(30_000)}</table>`],
  ['20,000 links', '<a href="/x/">a</a> '.repeat(20_000)],
  ['as many words as there are in a long book', 'برد LM358 '.repeat(100_000)],
])('%s are not read to their end', (_, html) => {
  const { blocks } = readDescription(`<p>first</p>${html}<p>last</p>`, { baseUri: undefined });
  const shown = JSON.stringify(blocks);
  // The beginning stays, the end is missing, and an ellipsis tells the reader that something was
  // cut.
  expect([shown.includes('first'), shown.includes('last'), shown.includes('…')]).toEqual([true, false, true]);
});

test.each([
  ['wide and tall cells', `<tr>${'<td colspan=99 rowspan=99>a'.repeat(30)}`.repeat(20)],
  ['one wide row', `<tr>${'<td colspan=9999>a'.repeat(3000)}`],
  ['one long row above many short ones', `<tr>${'<td>a'.repeat(5000)}${'<tr><td>a'.repeat(2000)}`],
])('a table that a few words blow up with %s is read as text', (_, rows) => {
  // The third case has 7,001 cells, but 5,000 columns by 2,002 rows would make over ten million
  // places, far above the 10,000 allowed.
  const { blocks } = readDescription(`<table>${rows}<tr><td>last</table>`, { baseUri: undefined });
  // When the table is refused, its element joins the run of text around it and becomes a
  // paragraph.
  expect(blocks.map(({ kind }) => kind)).toEqual(['paragraph']);
  // The words of the last row must survive the change to text.
  expect(JSON.stringify(blocks)).toContain('last');
});

test('many tables of uneven rows have no more places together than one of even rows', () => {
  // One long row of 70 cells above 70 rows of one cell: 140 cells, but 70 × 71 = 4,970 places.
  const table = `<table><tr>${'<td>a'.repeat(70)}${'<tr><td>a'.repeat(70)}</table>`;
  const tables = readDescription(table.repeat(20), { baseUri: undefined }).blocks.filter(
    (block) => block.kind === 'table',
  );
  // Two tables use 9,940 of the 10,000 places. The 60 left are too few for a third, so the other
  // 18 are read as text.
  expect(tables).toHaveLength(2);
});
