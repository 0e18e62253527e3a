import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { Host } from '../../host/host.ts';
import { type BuiltApplication, phoneScreen } from './_built-application.ts';

const saleEvery = 20_000;
const step = 5000;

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
    return new UntouchedApplication(application, page);
  }

  /** What so many minutes cost in a shop that sells a piece every 20 seconds, in bytes. */
  async costOf(minutes: number): Promise<number> {
    const { line, shop } = this._application;
    const { catalog } = shop.shop;
    const articles = catalog.list.filter(({ models, stock }) => models.length === 0 && stock > 100);
    await line.rest(500);
    line.restart();
    for (let time = 0; time < minutes * 60_000; time += step) {
      if (time % saleEvery === 0) {
        // All over the shop.
        const article = articles[(this._sold++ * 7919) % articles.length];
        if (article) catalog.change(article.id, { stock: article.stock - 1 });
      }
      await line.rest();
      await this._page.clock.runFor(step);
    }
    await line.rest(500);
    return line.bytes;
  }
}

/** Ends when the phone has a whole catalog. */
export async function offlineCatalog(host: Host, patienceMs = 300_000): Promise<void> {
  const patience = AbortSignal.timeout(patienceMs);
  const file = join(host.folder.databases, 'zelvora-public-catalog.db');
  const isThere = () => {
    try {
      using database = new DatabaseSync(file, { readOnly: true });
      return (
        database.prepare('SELECT 1 FROM public_catalog WHERE key=?').get('catalog.active.v1') !== undefined
      );
    } catch {
      return false; // the application has not made the file yet
    }
  };
  while (!isThere()) {
    patience.throwIfAborted();
    await sleep(200);
  }
}
