import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { intValue, parseObject } from '../../app/base/json.ts';
import type { Host } from '../../host/host.ts';
import { type BuiltApplication, phoneScreen } from './_built-application.ts';

const saleEvery = 20_000;
/** Shorter than any time limit, so that no answer comes too late only because time is driven. */
const step = 1000;
/** What begins by itself after the start has ended by then. */
const settledAfter = 30_000;

/** The application lies open and nobody touches it. Its time is driven: an hour lasts as long as its work takes. */
export class UntouchedApplication {
  private readonly _application: BuiltApplication;
  private readonly _page: Page;
  private _sold = 0;

  private constructor(application: BuiltApplication, page: Page) {
    this._application = application;
    this._page = page;
  }

  /** Leaves it alone once the whole catalog is on the phone. */
  static async open(application: BuiltApplication): Promise<UntouchedApplication> {
    const { browser, address, host } = application;
    const page = await (await browser.newContext(phoneScreen)).newPage();
    await page.clock.install();
    await page.goto(address);
    await offlineCatalog(host);
    const untouched = new UntouchedApplication(application, page);
    await untouched._pass(settledAfter);
    return untouched;
  }

  /** What so many minutes cost in a shop that sells a piece every 20 seconds, in bytes. */
  async costOf(minutes: number): Promise<number> {
    const { line, shop } = this._application;
    const { catalog } = shop.shop;
    const articles = catalog.list.filter(({ models, stock }) => models.length === 0 && stock > 100);
    await line.rest(500);
    line.restart();
    for (let time = 0; time < minutes * 60_000; time += saleEvery) {
      // All over the shop.
      const article = articles[(this._sold++ * 7919) % articles.length];
      if (article) catalog.change(article.id, { stock: article.stock - 1 });
      await this._pass(saleEvery);
    }
    await line.rest(500);
    return line.bytes;
  }

  /** So many minutes pass in which nothing happens. */
  pass(minutes: number): Promise<void> {
    return this._pass(minutes * 60_000);
  }

  /** How old the phone's offline catalog is by now, in hours. */
  async catalogAge(): Promise<number> {
    const { at } = parseObject(offlinePointer(this._application.host));
    return ((await this._page.evaluate(() => Date.now())) - intValue(at)) / 3_600_000;
  }

  private async _pass(ms: number): Promise<void> {
    for (let time = 0; time < ms; time += step) {
      await this._application.line.rest(15);
      await this._page.clock.runFor(step);
    }
  }
}

/** Ends when the phone has a whole catalog. */
export async function offlineCatalog(host: Host, patienceMs = 300_000): Promise<void> {
  const patience = AbortSignal.timeout(patienceMs);
  while (offlinePointer(host) === undefined) {
    patience.throwIfAborted();
    await sleep(200);
  }
}

/** What the phone has noted of its offline catalog; nothing while there is none. */
function offlinePointer(host: Host): string | undefined {
  try {
    const file = join(host.folder.databases, 'zelvora-public-catalog.db');
    using database = new DatabaseSync(file, { readOnly: true });
    const row = database.prepare('SELECT value FROM public_catalog WHERE key=?').get('catalog.active.v1');
    return row && String(row.value);
  } catch {
    return undefined; // the application has not made the file yet
  }
}
