/*
 * Checks what becomes of something sent without a network when its page is left right after. Each
 * entry of `sendings` tells how to open a page, press the last button, lead back to what waits and
 * count what the shop has received. One test runs them in order within the same application,
 * through a shared `Hand`. An entry with `pressAgain` must not reach the shop until the shopper
 * sends it again; one without it must arrive by itself. Either way the shop has it exactly once in
 * the end.
 */
import { expect, test } from 'vitest';
import type { Locator } from 'vitest/browser';
import { Pages } from '../app-state/pages.ts';
import { intValue, type JsonObject, objectList, objectMap } from '../base/json.ts';
import { MessageThreadScreen } from '../features/messages/view/message-thread-screen.tsx';
import { type InterruptedShop, openInterruptedShop } from './interrupted-shop.testing.tsx';
import { routeOfPage } from './pages.tsx';

interface Hand {
  readonly shop: InterruptedShop;
  readonly pages: Pages;
  readonly page: Locator;
  readonly press: (name: string | RegExp) => Promise<void>;
  /**
   * Like `tell`, goes straight through the application's `auth`, past the pages. It needs the
   * network, so the shop is asked only while there is one.
   */
  readonly ask: (path: string) => Promise<JsonObject>;
  readonly tell: (path: string, body: JsonObject) => Promise<JsonObject>;
}

interface Sending {
  /** Opens the page while there is a network, up to the last press. */
  readonly open: (hand: Hand) => Promise<unknown>;
  /**
   * Called while the network is off.
   */
  readonly press: (hand: Hand) => Promise<unknown>;
  /** Leads back to what waits, and sends it again. What belongs to a synchronisation goes by itself. */
  readonly pressAgain?: (hand: Hand) => Promise<unknown>;
  /** How often the shop has what was sent. */
  readonly count: (hand: Hand) => Promise<number>;
}

/**
 * Set by `open` of the first entry and read by its `pressAgain` and `count`, so `open` has to run
 * before them.
 */
let conversation = 0;

/** What a page sends. */
const sendings: Readonly<Record<string, Sending>> = {
  'a reply to the support': {
    // The conversation is created by a direct request, so that this entry has one of its own; only
    // the reply goes through the page.
    open: async ({ shop, page, tell }) => {
      const question = {
        subject: 'پرسش',
        body: 'سلام',
        topic: 'order',
        attachments: [],
        operation_id: crypto.randomUUID(),
      };
      conversation = intValue(objectMap((await tell('/account/messages', question)).ticket).id);
      shop.stack.open({ view: () => <MessageThreadScreen threadId={conversation} /> });
      await page.getByPlaceholder('پیامتان را بنویسید…').fill('و یک چیز دیگر');
    },
    press: ({ press }) => press('ارسال پیام'),
    // The screen is a new one, so its button for trying again is there only if the message has
    // outlived the page it was written on.
    pressAgain: ({ shop, press }) => {
      shop.stack.open({ view: () => <MessageThreadScreen threadId={conversation} /> });
      return press('تلاش دوباره همین پیام');
    },
    count: async ({ ask }) => {
      const { messages } = await ask(`/account/messages/${conversation}`);
      // Compares the whole text, so the question that began the conversation is not counted.
      return objectList(messages).filter(({ body }) => body === 'و یک چیز دیگر').length;
    },
  },
  'a first question to the support': {
    open: async ({ shop, page }) => {
      shop.stack.open({ view: () => <MessageThreadScreen /> });
      await page.getByLabelText('موضوع *').fill('از راه دور');
      await page.getByLabelText('متن پیام *').fill('کدام باتری؟');
    },
    press: ({ press }) => press('ارسال پیام'),
    pressAgain: ({ shop, press }) => {
      shop.stack.open({ view: () => <MessageThreadScreen /> });
      return press('تلاش دوباره همین پیام');
    },
    count: async ({ ask }) =>
      objectList((await ask('/account/messages?page=1')).items).filter(
        ({ subject }) => subject === 'از راه دور',
      ).length,
  },
  'a heart': {
    open: async ({ shop, pages }) => pages.open({ kind: 'product', products: [shop.known.product] }),
    press: ({ press }) => press(/^افزودن به علاقه‌ها/),
    count: async ({ shop, ask }) => {
      const { items } = await ask('/account/favorites');
      // `[items].flat()` makes a list of whatever came: `[[7, 9]]` becomes `[7, 9]`, and a missing
      // list becomes `[undefined]`, which matches no product.
      return [items].flat().filter((id) => id === shop.known.product.id).length;
    },
  },
  'one more piece in the cart': {
    open: async ({ shop, pages }) => pages.open({ kind: 'product', products: [shop.known.product] }),
    press: ({ press }) => press('افزایش تعداد'),
    // One was there before.
    count: async ({ shop, ask }) => {
      const { items } = await ask('/cart');
      // A quantity of 2 gives 1, the piece added here; a press that arrived twice would make it 3
      // and give 2.
      return intValue(objectList(items).find(({ id }) => id === shop.known.product.id)?.quantity) - 1;
    },
  },
  'an address': {
    open: async ({ pages, page, press }) => {
      void pages.open({ kind: 'addressChoice', addressMap: undefined });
      await press(/^افزودن نشانی/);
      await page.getByRole('combobox', { name: 'استان' }).click();
      await page.getByRole('option', { name: 'تهران', exact: true }).click();
      await page.getByLabelText('شهر *').fill('تهران');
      await page.getByLabelText('نشانی دقیق *').fill('خیابان گلستان');
      await page.getByLabelText('کد پستی *').fill('1234567890');
      await page.getByLabelText('نام نشانی *').fill('دفتر کار');
    },
    press: ({ press }) => press('ذخیره نشانی'),
    pressAgain: ({ pages, press }) => {
      void pages.open({ kind: 'addressChoice', addressMap: undefined });
      return press('بررسی نتیجه ذخیره قبلی');
    },
    count: async ({ ask }) => {
      const { items } = await ask('/account/addresses');
      return objectList(items).filter(({ label }) => label === 'دفتر کار').length;
    },
  },
};

test('what was sent without a network, and its page left, waits for the shopper; a synchronisation goes on', async () => {
  const shop = await openInterruptedShop();
  const { stack, phone, known, pass, screen } = shop;
  const { auth } = known.hub;
  const hand: Hand = {
    shop,
    pages: new Pages(stack, routeOfPage),
    page: screen.locator,
    // A string has to match the whole name, so a button whose name merely contains it is not
    // pressed. Of several matches the last in the document is taken, as pages lower in the stack
    // may have the same button.
    press: (name) =>
      screen
        .getByRole('button', typeof name === 'string' ? { name, exact: true } : { name })
        .last()
        .click(),
    ask: (path) => auth.request('GET', path),
    tell: (path, body) => auth.request('POST', path, { body }),
  };
  for (const [name, { open, press, pressAgain, count }] of Object.entries(sendings)) {
    await open(hand);
    // Cut only now, because opening the page needs the shop. The page stays for 1 s after the
    // press and is then left; another 5 s pass offline, and 10 s after the network's return the
    // shop is asked.
    await phone.host.network.setOnline(false);
    await press(hand);
    await pass(1000);
    stack.popToFirst();
    await pass(5000);
    await phone.host.network.setOnline(true);
    await pass(10_000);
    // The name is compared along with the number only so that a failure tells which entry it was.
    expect([name, await count(hand)]).toEqual([name, pressAgain ? 0 : 1]);
    if (!pressAgain) continue;
    await pressAgain(hand);
    await pass(10_000);
    // Exactly one: 0 would mean that the message was lost, 2 that it was sent twice.
    expect([name, await count(hand)]).toEqual([name, 1]);
    stack.popToFirst();
  }
}, 600_000);
