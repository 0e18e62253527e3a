/*
 * Adds up the bytes that a new phone spends on its first offline catalog, then does so again on a
 * weak line and gives the ratio. Each run takes its own phone but shares the line, whose record is
 * restarted before the page opens and read after the catalog has come.
 */
import { startBuiltApplication } from './_built-application.ts';
import { goodLine, type LineWeather, type MeasuredLine, weakLine } from './_measured-line.ts';
import { offlineCatalog } from './_untouched-application.ts';
import type { Benchmark, Figure } from './benchmark.ts';

/** The first offline catalog of a new phone: what it costs, and whether a weak line makes it cost more. */
async function run(): Promise<readonly Figure[]> {
  await using application = await startBuiltApplication();
  const { browser, line } = application;
  const costOn = async (weather: LineWeather): Promise<number> => {
    const { host, address } = await application.serveNewPhone();
    line.restart();
    const page = await browser.newPage();
    await page.goto(address);
    await page.waitForSelector('[data-product]');
    // The weather changes only once products are shown, so a weak line does not slow the opening
    // of the page.
    line.weather = weather;
    await offlineCatalog(host);
    line.weather = goodLine;
    await page.close();
    return costOfCatalog(line);
  };
  const good = await costOn(goodLine);
  const weak = await costOn(weakLine);
  return [
    { name: 'offline-catalog-megabytes', value: good / 1e6, goal: 0.7 },
    { name: 'offline-catalog-weak-line', value: weak / good, goal: 1.1 },
  ];
}

/** Its pages, and the models of its products. */
function costOfCatalog({ traffic }: MeasuredLine): number {
  const isOfCatalog = (name: string) => /[?&]taxonomy_snapshot=|\/models\?/.test(name);
  const parts = [...traffic].filter(([name]) => isOfCatalog(name));
  // Both directions count: 2,000 bytes sent and 598,000 received make 600,000, reported as 0.6
  // megabytes.
  return parts.reduce((bytes, [, { sent, received }]) => bytes + sent + received, 0);
}

export default { name: 'offline-catalog', run } satisfies Benchmark;
