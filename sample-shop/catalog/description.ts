/*
 * Writes the texts of a product: a short sentence from its first specs and a long HTML
 * description. The long one is put together from sections, which depend on the article's fame, its
 * program and its files; two special articles get a fixed text instead. Sections are joined as raw
 * HTML, so names, specs and program texts pass through escapeHtml on their way in.
 */
import type { Catalog } from './catalog.ts';
import { categoryPath } from './category-tree.ts';
import { chance } from './chance.ts';
import { everySortOfDescription, longDescription } from './sample-descriptions.ts';
import { programs } from './sample-programs.ts';
import type { ShopProduct } from './shop-product.ts';
import { specialCases } from './special-cases.ts';

/**
 * The quality report, the has_description filter and describe share this test, so they agree on
 * which products have a text.
 */
export function hasDescription(product: ShopProduct): boolean {
  return product.article.fame >= 12;
}

/**
 * The ampersand must go first: replaced last, it would also hit the new entities and turn "&lt;"
 * into "&amp;lt;". Single quotes stay as they are, so an attribute that holds the result needs
 * double quotes.
 */
export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/** One sentence for cards and for the head of the product page. */
export function summarize(product: ShopProduct): string {
  const facts = product.article.specs.slice(0, 3).map(([label, value]) => `${label} ${value}`);
  return facts.length > 0 ? `${facts.join('، ')}.` : '';
}

/** The long description, as the shop's editors write it for the web site. */
export function describe(catalog: Catalog, product: ShopProduct): string {
  // This stands before the special articles, so they too need a fame of 12 to show their text.
  if (!hasDescription(product)) return '';
  const { article, category } = product;
  if (article.part === specialCases.everyDescription.part) return everySortOfDescription;
  if (article.part === specialCases.longDescription.part) return longDescription();
  const parts = [
    `<p><strong>${escapeHtml(article.name)}</strong> <code>${escapeHtml(article.part)}</code></p>`,
    `<p>${escapeHtml(category.intro)}</p>`,
  ];
  // Sections are added as fame grows: with 45 an article can have the spec table, but the related
  // products need 60.
  if (article.fame >= 40 && article.specs.length > 1) parts.push(specTable(product));
  const program = programs[article.code ?? ''];
  if (program) {
    parts.push('<h2>راه‌اندازی</h2>');
    if (program.wiring.length > 0) parts.push(wiringTable(program.wiring));
    parts.push(`<pre><code class="${program.language}">${escapeHtml(program.code)}</code></pre>`);
    if (program.hint) parts.push(`<blockquote><p>${escapeHtml(program.hint)}</p></blockquote>`);
  }
  // The second step of this list points to the table above, so it has to follow the wiring.
  if (article.files) parts.push(gettingStarted);
  if (article.fame >= 60) parts.push(related(catalog, product));
  return parts.join('\n');
}

function specTable(product: ShopProduct): string {
  const rows = product.article.specs.map(
    ([label, value]) => `<tr><th>${escapeHtml(label)}</th><td>${escapeHtml(value)}</td></tr>`,
  );
  return `<h2>ویژگی‌ها</h2>\n<table><tbody>${rows.join('')}</tbody></table>`;
}

function wiringTable(wiring: readonly (readonly [string, string])[]): string {
  const rows = wiring.map(
    ([part, board]) => `<tr><td>${escapeHtml(part)}</td><td>${escapeHtml(board)}</td></tr>`,
  );
  return `<table><thead><tr><th>پایهٔ قطعه</th><th>پایهٔ برد</th></tr></thead><tbody>${rows.join('')}</tbody></table>`;
}

const gettingStarted = `<h3>پیش از شروع</h3>
<ol><li>نرم‌افزار برنامه‌نویسی را نصب کنید.</li><li>سیم‌کشی را با جدول بالا مقایسه کنید:
<ul><li>قطب مثبت و منفی جابه‌جا نباشد.</li><li>زمین همهٔ بخش‌ها به هم وصل باشد.</li></ul></li>
<li>نمونه‌برنامه را روی برد بریزید و خروجی سریال را ببینید.</li></ol>`;

/** Other products of the same shelf and the shelf itself, with links as editors write them: relative. */
function related(catalog: Catalog, product: ShopProduct): string {
  // Fame decides, with a bonus below 30 drawn from the two article numbers. A product of fame 50
  // and bonus 25 (75) thus passes one of fame 70 and bonus 2 (72). The draw is the same each time,
  // so the links of a page don't change between two calls on the same catalog.
  const others = catalog.list
    .filter((other) => other.category === product.category && other !== product)
    .map((other) => ({ other, place: other.article.fame + chance(product.sku, other.sku) * 30 }))
    .sort((a, b) => b.place - a.place)
    .slice(0, 2);
  const links = others.map(
    ({ other }) => `<li><a href="/product/${other.slug}/">${escapeHtml(other.name)}</a></li>`,
  );
  const shelf = `<p><a href="${categoryPath(product.category)}">همهٔ محصولات ${escapeHtml(product.category.name)}</a></p>`;
  return links.length > 0
    ? `<h3>همراه این محصول دیده می‌شود</h3>\n<ul>${links.join('')}</ul>\n${shelf}`
    : shelf;
}
