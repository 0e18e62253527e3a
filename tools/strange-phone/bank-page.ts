/*
 * Opens a page in a browser context of its own and answers its requests through `askShop` instead
 * of letting the browser fetch them. `judge` is asked before a request and again before the target
 * of a redirect, and a refusal aborts the request. The loop ends with an answer that has no
 * location, which is read whole, handed to the page and only then reported as finished.
 */
import type { Browser, BrowserContextOptions, Page } from 'playwright-core';
import { askShop, type Question } from './ask-shop.ts';

/** What a web view asks and tells the application. */
export interface Judge {
  readonly mayNavigate: (url: string) => Promise<boolean>;
  readonly finished: (url: string) => void;
}

/** A web page of somebody else, as a phone shows it: every document waits for the application's word. */
export async function openBankPage(
  browser: Browser,
  screen: BrowserContextOptions,
  shopPort: number,
  judge: Judge,
): Promise<Page> {
  const page = await (await browser.newContext(screen)).newPage();
  await page.route('**/*', async (route) => {
    const request = route.request();
    const [method, body] = [request.method(), request.postDataBuffer()];
    let question: Question = { method, body, url: request.url(), headers: Object.entries(request.headers()) };
    for (;;) {
      if (!(await judge.mayNavigate(question.url))) return route.abort();
      const answer = await askShop(shopPort, question, AbortSignal.timeout(60_000));
      const next = answer.headers.find(([name]) => name === 'location')?.[1];
      if (next === undefined) {
        const whole = Buffer.concat(await answer.body.toArray());
        await route.fulfill({
          status: answer.status,
          headers: Object.fromEntries(answer.headers),
          body: whole,
        });
        return judge.finished(question.url);
      }
      // A relative location counts from the address just asked: `done` after `/pay/start` leads to
      // `/pay/done`. The next round asks `judge` about this new address.
      question = { method: 'GET', body: null, url: new URL(next, question.url).href, headers: [] };
    }
  });
  return page;
}
