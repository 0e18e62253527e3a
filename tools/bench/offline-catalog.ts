import type { SampleShop } from '../../sample-shop/server.ts';
import { startBuiltApplication } from './_built-application.ts';
import { goodLine, type LineWeather, type MeasuredLine, weakLine } from './_measured-line.ts';
import { offlineCatalog } from './_untouched-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/** On the weak line that is sooner than the catalog can be read. */
const saleEvery = 10_000;

/** The first offline catalog of a new phone: what it costs, and whether a weak line or a busy shop make it cost more. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, line, shop } = application;
  const costOn = async (weather: LineWeather): Promise<number> => {
    const { host, address } = await application.serveNewPhone();
    line.restart();
    const page = await browser.newPage();
    await page.goto(address);
    await page.waitForSelector('[data-product]');
    line.weather = weather;
    await offlineCatalog(host);
    line.weather = goodLine;
    await page.close();
    return costOfCatalog(line);
  };
  const good = await costOn(goodLine);
  const weak = await costOn(weakLine);
  const sales = sell(shop);
  const busy = await costOn(weakLine);
  clearInterval(sales);
  return [
    { name: 'offline-catalog-megabytes', value: good / 1e6, goal: 0.7 },
    { name: 'offline-catalog-weak-line', value: weak / good, goal: 1.1 },
    { name: 'offline-catalog-weak-line-busy-shop', value: busy / good, goal: 2 },
  ];
}

/** A piece every few seconds, all over the shop. */
function sell({ shop: { catalog } }: SampleShop): NodeJS.Timeout {
  const articles = catalog.list.filter(({ models, stock }) => models.length === 0 && stock > 0);
  let sold = 0;
  return setInterval(() => {
    const article = articles[(sold++ * 7919) % articles.length];
    if (article) catalog.change(article.id, { stock: Math.max(0, article.stock - 1) });
  }, saleEvery);
}

/** Its pages, and the models of its products. */
function costOfCatalog({ traffic }: MeasuredLine): number {
  const isOfCatalog = (name: string) => /[?&]taxonomy_snapshot=|\/models\?/.test(name);
  const parts = [...traffic].filter(([name]) => isOfCatalog(name));
  return parts.reduce((bytes, [, { sent, received }]) => bytes + sent + received, 0);
}

export default { name: 'offline-catalog', run } satisfies Benchmark;
