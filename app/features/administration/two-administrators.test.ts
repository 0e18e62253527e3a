/*
 * Sends two editors through random steps against one office, while requests and answers get lost
 * on the way. An editor writes from the title and rates it last got, a title being judged as its
 * request passes and a rate once the clock has moved on. After the steps both editors check and
 * read once more and must agree with the shop. The office outlives the runs, while the editors are
 * new in each.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { ratesJson, ratesOf } from '../../../sample-shop/routes/rates.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { StoreRates } from '../../domain/store-rates.ts';
import type { AdminProductTitle } from './admin-product-title.ts';
import { type AdminPhone, BackOffice } from './back-office.testing.ts';

/**
 * A lost request fails before the shop sees it, a lost answer after the shop has acted; the phone
 * gets the same kind of error for both.
 */
type Trouble = 'request' | 'answer' | undefined;

/** An administrator who writes from what they see, on a line that loses requests and answers. */
class Editor {
  readonly phone: AdminPhone;
  title: AdminProductTitle | undefined;
  rates: StoreRates | undefined;
  /** The state of the rates that was in view for each amount that was sent. */
  readonly amounts = new Map<number, string>();
  /** What this administrator has overwritten without having seen it. */
  readonly unseen: string[] = [];

  constructor(phone: AdminPhone) {
    this.phone = phone;
  }

  async editTitle(office: BackOffice, text: string, trouble: Trouble): Promise<void> {
    const { title } = this;
    if (!title) return;
    this.phone.onRequest = async (name, ask) => {
      if (!name.startsWith('PUT')) return ask();
      if (trouble === 'request') throw new ConnectionError('Request lost');
      const before = office.title;
      const answer = await ask();
      // With 'title 3' in view and 'title 5' in the shop, a write that goes through adds 'title
      // 5'. This comes before the answer is dropped, so that a lost answer hides no overwriting.
      if (office.title !== before && before !== title.title) this.unseen.push(before);
      if (trouble === 'answer') throw new ConnectionError('Answer lost');
      return answer;
    };
    // After a failure no title is in view, and title edits do nothing until the next reading.
    this.title = await this.phone.management.editAdminTitle(title, text).catch(() => undefined);
  }

  async editRate(amount: number, trouble: Trouble): Promise<void> {
    const { rates } = this;
    if (!rates) return;
    this.phone.onRequest = async (name, ask) => {
      if (!name.startsWith('POST')) return ask();
      this.amounts.set(amount, rates.revision);
      if (trouble === 'request') throw new ConnectionError('Request lost');
      const answer = await ask();
      if (trouble === 'answer') throw new ConnectionError('Answer lost');
      return answer;
    };
    const { management } = this.phone;
    // The rates in view stay as they were read, so a second edit without a reading goes out with
    // the same older revision.
    await management.editAdminCurrency('USD', amount, '2026-12-30', rates).catch(() => undefined);
  }

  async read(office: BackOffice): Promise<void> {
    const { management } = this.phone;
    this.title = await management.readAdminTitle(office.product);
    this.rates = await management.readAdminCurrency();
  }

  async check(): Promise<void> {
    await this.phone.management.checkAdminCurrency().catch(() => undefined);
  }
}

const step = fc.record({
  who: fc.nat(1),
  act: fc.constantFrom('read', 'title', 'title', 'rate', 'rate', 'check', 'wait', 'wait'),
  trouble: fc.constantFrom(undefined, undefined, 'request', 'answer'),
});

test('two administrators on a bad line never overwrite what they have not seen, and no edit stays open', async () => {
  const office = new BackOffice();
  const revisionNow = () => String(ratesJson(ratesOf(office.shop)).state_revision);
  // Counts on across the runs, so that an amount belongs to one step: step 7 can send 100007 and
  // no other step can.
  let count = 0;
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 25, size: 'max' }), async (steps) => {
      const editors = [new Editor(await office.open()), new Editor(await office.open())];
      for (const editor of editors) await editor.read(office);
      // When the revision moves during the wait, the dollar rate now in force must have been sent
      // by someone who had the revision before it in view. An amount that nobody sent gives
      // undefined and fails too.
      const wait = async (ms: number) => {
        const before = revisionNow();
        await office.clock.advance(ms);
        if (revisionNow() === before) return;
        const { dollar } = ratesOf(office.shop);
        const [seen] = editors.flatMap(({ amounts }) => amounts.get(dollar) ?? []);
        expect(seen).toBe(before);
      };
      for (const { who, act, trouble } of steps) {
        const editor = editors[who];
        count++;
        if (act === 'wait') await wait(1600);
        else if (act === 'read') await editor?.read(office);
        else if (act === 'check') await editor?.check();
        else if (act === 'title') await editor?.editTitle(office, `title ${count}`, trouble as Trouble);
        else await editor?.editRate(100_000 + count, trouble as Trouble);
      }
      // A rate that took effect only in the next run would find no sender there, because new
      // editors start with empty amounts.
      await wait(5000);
      for (const editor of editors) {
        await editor.check();
        expect(editor.unseen).toEqual([]);
        expect(editor.phone.journal).toBeUndefined();
        await editor.read(office);
        expect(editor.title?.title).toBe(office.title);
        expect(editor.rates?.revision).toBe(revisionNow());
      }
    }),
    { numRuns: 100, seed: 20 },
  );
});
