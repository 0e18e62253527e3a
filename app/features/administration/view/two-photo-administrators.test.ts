/*
 * Plays random sequences of steps by two administrators on one product, and checks that a save
 * changes only what its sender had touched. Each Arranger drives its own desk and notes the fields
 * its steps altered. The hook on its phone compares the shop before and after a PUT and records
 * every changed field that is not among them. Both share one BackOffice, which lives through all
 * runs, as does the count of saves.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import type { PhotoChoice, PhotoRoles } from '../../../../sample-shop/catalog/shop-product.ts';
import { ConnectionError } from '../../../base/errors.ts';
import { sameItems } from '../../../base/same-items.ts';
import { BackOffice } from '../back-office.testing.ts';
import { type PhotoRole, photoRoles } from '../photo-candidate.ts';
import { PhotoDesk } from './photo-desk.testing.ts';

/**
 * Default and order count apart, as in `card order`: touching one does not excuse a change of the
 * other.
 */
type Field = `${PhotoRole} ${keyof PhotoChoice}`;

const untouched: PhotoRoles = {
  gallery: { default: null, order: [] },
  card: { default: null, order: [] },
};

function fieldsOf(roles: PhotoRoles = untouched): ReadonlyMap<Field, string> {
  // Values become text so that `!==` compares contents: the order [3, 1] reads `3,1`, an empty one
  // is the empty string, and no default reads `null`.
  return new Map(
    photoRoles.flatMap((role) => [
      [`${role} default`, String(roles[role].default)] as const,
      [`${role} order`, roles[role].order.join()] as const,
    ]),
  );
}

/** Somebody who arranges photos, on a line that loses requests and answers. */
class Arranger {
  readonly desk: PhotoDesk;
  /** What was changed here since the draft last agreed with the shop. */
  readonly touched = new Set<Field>();
  /** What a save has changed in the shop although nobody had touched it here. */
  readonly overwritten: Field[] = [];
  trouble: string | undefined;

  constructor(desk: PhotoDesk) {
    this.desk = desk;
  }

  async act(name: string, role: PhotoRole, at: number): Promise<void> {
    const { state } = this.desk;
    // This comes before the act, so that touches already settled with the shop cannot excuse a
    // later overwrite.
    if (!state.changed) this.touched.clear();
    if (name === 'save') await this.desk.save();
    else if (name === 'discard') state.discard();
    else if (name === 'look') {
      await state.run();
      state.review();
    } else if (state.editing && state.draft) {
      state.tab(role);
      const { choices } = state.draft;
      // The comparison below reads `choices[role]` again, so it relies on the draft replacing that
      // entry; one altered in place would look untouched.
      const before = choices[role];
      if (name === 'choose') this.desk.choose(at);
      else if (name === 'move') state.change(() => state.draft?.move(role, 0, at));
      else state.change(() => state.draft?.choose(role, undefined));
      if (choices[role].default !== before.default) this.touched.add(`${role} default`);
      if (!sameItems(choices[role].order, before.order)) this.touched.add(`${role} order`);
    }
  }
}

/**
 * Entries that stand twice are drawn more often: two acts in eight are saves, and two steps in
 * five lose a request or an answer.
 */
const step = fc.record({
  who: fc.nat(1),
  act: fc.constantFrom('choose', 'move', 'leave to the shop', 'save', 'save', 'look', 'look', 'discard'),
  role: fc.constantFrom(...photoRoles),
  at: fc.nat(2),
  trouble: fc.constantFrom(undefined, undefined, undefined, 'request', 'answer'),
});

test('two administrators arrange the photos of one product, and none undoes what only the other has touched', async () => {
  const office = new BackOffice();
  const { catalog } = office.shop;
  const present = () => fieldsOf(catalog.product(office.product)?.photoRoles);
  let saves = 0;
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 30, size: 'max' }), async (steps) => {
      const arrangers = await Promise.all(
        [0, 1].map(async () => {
          const phone = await office.open();
          const arranger = new Arranger(await PhotoDesk.open(office, phone));
          phone.onRequest = async (name, ask) => {
            if (!name.startsWith('PUT')) return ask();
            if (arranger.trouble === 'request') throw new ConnectionError('Request lost');
            // Read right before the request goes on, so that what the other administrator saved
            // earlier is not counted.
            const before = present();
            const answer = await ask();
            const changed = [...present()].filter(([field, value]) => before.get(field) !== value);
            if (changed.length > 0) saves++;
            for (const [field] of changed) if (!arranger.touched.has(field)) arranger.overwritten.push(field);
            // Thrown only after the shop has answered: the change is made and recorded, but its
            // sender does not learn of it.
            if (arranger.trouble === 'answer') throw new ConnectionError('Answer lost');
            return answer;
          };
          return arranger;
        }),
      );
      for (const { who, act, role, at, trouble } of steps) {
        const arranger = arrangers[who];
        if (!arranger) continue;
        arranger.trouble = trouble;
        await arranger.act(act, role, at);
      }
      for (const { desk, overwritten } of arrangers) {
        expect(overwritten).toEqual([]);
        // Whatever happened, there is a way on: to look, and then to save or to give up.
        await desk.state.run();
        desk.state.discard();
        expect([desk.state.changed, desk.state.editing]).toEqual([false, true]);
      }
    }),
    { numRuns: 400, seed: 20 },
  );
  // Without this the test could pass with saves that change nothing.
  expect(saves).toBeGreaterThan(50);
});
