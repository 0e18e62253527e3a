import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { AddressPhone } from '../address-phone.testing.ts';
import { AddressesState } from './addresses-state.ts';

const firstText = 'at first';
const fields = ['city', 'address_1'] as const;
type Field = (typeof fields)[number];

/** What the shopper of one phone knows of a field that they have edited. */
interface Knowledge {
  readonly typed: Set<string>;
  /** Everything that the account may hold without surprising them. */
  readonly expected: Set<string>;
}

/**
 * One of two phones on which a shopper edits the same address. It notes every value of the other phone that is
 * overwritten without the shopper having seen it and decided against it, and every edit that goes away unasked.
 */
class EditingPhone {
  readonly phone: AddressPhone;
  state: AddressesState;
  readonly lost: string[] = [];
  /** What happens to the next writes: the request gets lost, or the answer. */
  trouble: 'request' | 'answer' | undefined;
  isOffline = false;
  private readonly _known = new Map<Field, Knowledge>();
  /** Whatever has gone to the account from here. */
  private readonly _sent = new Set<string>();
  /** What was typed and has not reached the account. */
  private readonly _edits = new Map<Field, string>();

  constructor(phone: AddressPhone) {
    this.phone = phone;
    this.state = this._open();
    phone.onRequest = async (name, ask) => {
      if (name === 'GET /account/profile' && this.isOffline) throw new ConnectionError('Offline');
      if (name !== 'PUT /account/profile') return ask();
      const { trouble } = this;
      if (trouble === 'request') throw new ConnectionError('Request lost');
      this._judge(objectMap(phone.requests.at(-1)?.body.billing));
      const answer = await ask();
      if (trouble === 'answer') throw new ConnectionError('Answer lost');
      return answer;
    };
  }

  get shown(): JsonObject {
    return this.state.values;
  }

  type(field: Field, text: string): void {
    const { draft } = this.state;
    if (!draft?.ready) return;
    const before = String(this.shown[field] ?? '');
    let known = this._known.get(field);
    // A question that is open is not answered by typing on.
    if (!draft.conflicts.has(field) && !known?.typed.has(before)) {
      known = { typed: new Set(), expected: new Set([before]) };
      this._known.set(field, known);
    }
    known?.typed.add(text);
    known?.expected.add(text);
    this.state.change(field, text);
    const inAccount = objectMap(this.phone.auth.profile.billing)[field];
    if (text === inAccount) this._edits.delete(field);
    else this._edits.set(field, text);
  }

  /** Notes edits that are no longer there. */
  look(): void {
    for (const [field, text] of this._edits) {
      if (this.shown[field] !== text) this.lost.push(`the edit of ${field}`);
    }
  }

  async discard(): Promise<void> {
    await this.state.draft?.discard();
    this._edits.clear();
  }

  decide(keepMine: boolean): void {
    const { draft } = this.state;
    for (const { field, server } of draft?.conflicts.values() ?? []) {
      draft?.resolve(field, { keepMine });
      if (keepMine) this._known.get(field as Field)?.expected.add(String(server ?? ''));
      else this._edits.delete(field as Field);
    }
  }

  async restart(): Promise<void> {
    this.state.dispose();
    this.state = this._open();
    await this.state.load();
  }

  /** As somebody does who wants it done: looks, decides, saves, until nothing is left. */
  async finish(): Promise<void> {
    this.isOffline = false;
    this.trouble = undefined;
    for (let round = 0; round < 4 && (round === 0 || this.state.hasUnsavedWork); round++) {
      await this.state.load();
      await this.state.draft?.reviewPendingSave();
      this.decide(true);
      await this.state.save();
    }
  }

  private _judge(changes: JsonObject): void {
    const { shop, account } = this.phone;
    const current = objectMap(shop.accounts.profile(account).billing);
    for (const [field, value] of Object.entries(changes)) {
      const overwritten = String(current[field] ?? '');
      const isExpected =
        this._sent.has(overwritten) || this._known.get(field as Field)?.expected.has(overwritten);
      this._sent.add(String(value));
      if (value !== overwritten && !isExpected) this.lost.push(`${field}: ${overwritten}`);
      if (value === this._edits.get(field as Field)) this._edits.delete(field as Field);
    }
  }

  private _open(): AddressesState {
    return new AddressesState({
      auth: this.phone.auth,
      platform: this.phone,
      addressMap: null,
      section: 'billing',
      locations: true,
      clock: this.phone.clock,
      page: {
        validate: () => true,
        drawn: async () => undefined,
        toast: () => undefined,
        showTop: () => undefined,
      },
    });
  }
}

const step = fc.oneof(
  { weight: 5, arbitrary: fc.record({ do: fc.constant('type'), field: fc.nat(1), text: fc.nat(2) }) },
  {
    weight: 4,
    arbitrary: fc.record({
      do: fc.constant('save'),
      trouble: fc.constantFrom(undefined, undefined, 'request', 'answer'),
    }),
  },
  { weight: 2, arbitrary: fc.record({ do: fc.constant('load'), isOffline: fc.boolean() }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('decide'), keepMine: fc.boolean() }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constantFrom('restart', 'review', 'discard', 'wait') }) },
);
type Step = typeof step extends fc.Arbitrary<infer S> ? S : never;

async function take(phone: EditingPhone, step: Step, fresh: string): Promise<void> {
  const { draft } = phone.state;
  if ('text' in step) {
    const field = fields[step.field] ?? 'city';
    // Now and then what stood there before.
    phone.type(field, step.text === 0 ? firstText : fresh);
  } else if ('trouble' in step) {
    phone.trouble = step.trouble as 'request' | 'answer' | undefined;
    await phone.state.save();
  } else if ('isOffline' in step) {
    phone.isOffline = step.isOffline;
    await phone.state.load();
  } else if ('keepMine' in step) phone.decide(step.keepMine);
  else if (step.do === 'restart') await phone.restart();
  else if (step.do === 'review') await draft?.reviewPendingSave();
  else if (step.do === 'discard') await phone.discard();
  else await phone.phone.clock.advance(300);
  phone.look();
}

test('two devices that lose answers never overwrite what the other has saved without asking', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(fc.tuple(fc.nat(1), step), { maxLength: 25, size: 'max' }), async (steps) => {
      const first = new AddressPhone();
      const billing = Object.fromEntries(fields.map((field) => [field, firstText]));
      first.shop.accounts.updateProfile(first.account, { billing });
      await first.signIn();
      const phones = [first, await new AddressPhone(first.account).signIn()].map(
        (phone) => new EditingPhone(phone),
      );
      for (const phone of phones) await phone.state.load();
      let count = 0;
      for (const [at, step] of steps) {
        const phone = phones[at];
        if (phone) await take(phone, step, `text ${++count}`);
      }
      // In the end everybody sees the same, and nothing waits any more.
      for (const phone of [...phones, ...phones]) await phone.finish();
      const account = objectMap(first.shop.accounts.profile(first.account).billing);
      for (const phone of phones) {
        expect(phone.lost).toEqual([]);
        expect(phone.state.hasUnsavedWork).toBe(false);
        expect(phone.shown).toEqual(account);
        phone.state.dispose();
      }
    }),
    { numRuns: 100, seed: 14 },
  );
});
