/*
 * Tests how a draft of photo choices orders, edits and rebases itself, and how drafts are
 * remembered for a sign-in. The helpers write photos as single letters and build records through
 * the real constructor, so a fixture must pass the same checks as an answer of the shop. Results
 * are turned back into the same short text, where "b cab" means default b and order c, a, b. Most
 * cases edit a draft, then rebase it or read its choices, and the order of those steps is part of
 * what they test.
 */
import { describe, expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import type { PhotoChoice } from './photo-choice.ts';
import { PhotoDraft } from './photo-draft.ts';
import { PhotoDrafts } from './photo-drafts.ts';
import { PhotoOwner } from './photo-owner.ts';
import { AdminPhotos } from './photo-records.ts';

/**
 * Repeats the mark to the length of a digest, which the photo parser demands of an id. The first
 * character is enough to get the mark back.
 */
const id = (mark: string) => mark.repeat(64);
const ids = (marks: string) => [...marks].map(id);
/** Photos as their marks: "ab". */
const marks = (photos: readonly string[]) => photos.map((photo) => photo[0]).join('');

interface Shop {
  readonly candidates?: string;
  /** Those that only serve the gallery. */
  readonly galleryOnly?: string;
  readonly unified?: boolean;
  /** Default and order, as "a bca" or "- bca". */
  readonly gallery?: string;
  readonly card?: string;
  readonly product?: number;
}

function photosOf({
  candidates = 'abc',
  galleryOnly = '',
  unified = false,
  gallery = '- ',
  card = '- ',
  product = 42,
}: Shop = {}): AdminPhotos {
  // The cast holds only while the product is one that can be administered: a positive id and a
  // code made of groups of three digits.
  const owner = PhotoOwner.from(new Product({ id: product, sku: '123456' })) as PhotoOwner;
  const choice = (text: string): JsonObject => {
    // "a bca" gives default a and order b, c, a. "- " splits into a dash and an empty string, so
    // the default is null and the order empty.
    const [first = '-', order = ''] = text.split(' ');
    return { default: first === '-' ? null : id(first), order: ids(order) };
  };
  // An empty object will do as the grant, because the constructor only stores it.
  return new AdminPhotos(owner, {} as AdminPhotos['grant'], {
    ...owner.fields,
    revision: id('0'),
    can_edit: true,
    candidates: [...candidates].map((mark) => ({
      id: id(mark),
      url: `https://media.zelvora.example/2024/05/${mark}.jpg`,
      source: 'attachment',
      background: 'unknown',
      eligible_roles: galleryOnly.includes(mark) ? ['gallery'] : ['gallery', 'card'],
    })),
    unified_defaults: unified,
    roles: { gallery: choice(gallery), card: choice(card) },
  });
}

function textOf({ default: first, order }: PhotoChoice): string {
  return `${first?.[0] ?? '-'} ${marks(order)}`;
}

describe('the rows of a role', () => {
  test('begin with the arranged photos, then the others follow in the order of the shop', () => {
    expect(marks(new PhotoDraft(photosOf()).ordered('gallery'))).toBe('abc');
    expect(marks(new PhotoDraft(photosOf({ gallery: '- c' })).ordered('gallery'))).toBe('cab');
    expect(marks(new PhotoDraft(photosOf({ galleryOnly: 'b' })).ordered('card'))).toBe('ac');
  });

  // The rows start as a, b, c. Moving 0 to 2 takes out a and puts it back at the end, giving
  // "bca". Place 3 lies just past the last row, so that move is ignored, and "- " stands for an
  // untouched choice.
  test.each([
    [0, 2, '- bca'],
    [2, 0, '- cab'],
    [0, 3, '- '],
    [2, 2, '- '],
    [-1, 0, '- '],
  ])('move from %i to %i', (from, to, choice) => {
    const draft = new PhotoDraft(photosOf());
    draft.move('gallery', from, to);
    expect(textOf(draft.choices.gallery)).toBe(choice);
    expect(draft.dirty).toBe(choice !== '- ');
  });

  test('show a default that is gone until it is taken out', () => {
    const draft = new PhotoDraft(photosOf({ gallery: 'c bc', card: 'c ' }));
    draft.rebase(photosOf({ candidates: 'ab' }));
    // Nothing was changed here: the draft follows the shop.
    expect(textOf(draft.choices.gallery)).toBe('- ');

    // Choosing b and moving it behind a gives "b ba". Both parts now differ from the base, so the
    // next rebase keeps them although b is gone, which makes the draft invalid.
    draft.choose('gallery', id('b'));
    draft.move('gallery', 0, 1);
    draft.rebase(photosOf({ candidates: 'a' }));
    expect([marks(draft.ordered('gallery')), draft.valid]).toEqual(['ba', false]);
    // Photo a is still eligible, so this call changes nothing. Only the next one takes out b, both
    // as default and from the order.
    draft.removeMissing('gallery', id('a'));
    draft.removeMissing('gallery', id('b'));
    expect([textOf(draft.choices.gallery), draft.valid]).toEqual(['- a', true]);
  });
});

describe('the default', () => {
  test('of one role leaves the other alone, and the automatic choice also gives up the order', () => {
    const draft = new PhotoDraft(photosOf({ gallery: 'a cb', card: 'a cb' }));
    expect(draft.choose('gallery', id('b'))).toBe(true);
    expect(textOf(draft.choices.gallery)).toBe('b cb');
    draft.choose('gallery', undefined);
    expect([textOf(draft.choices.gallery), textOf(draft.choices.card)]).toEqual(['- ', 'a cb']);
    expect(draft.pinned).toBe(false);
  });

  test('that both roles share must serve both, and the automatic choice keeps their orders', () => {
    const draft = new PhotoDraft(
      photosOf({ unified: true, galleryOnly: 'b', gallery: 'a cb', card: 'a ca' }),
    );
    // Photo b serves the gallery only. The refusal comes before anything is set, so the draft is
    // neither changed nor pinned.
    expect(draft.choose('gallery', id('b'))).toBe(false);
    expect([draft.dirty, draft.pinned]).toEqual([false, false]);
    draft.choose('card', id('c'));
    expect([textOf(draft.choices.gallery), textOf(draft.choices.card)]).toEqual(['c cb', 'c ca']);
    draft.choose('card', undefined);
    expect([textOf(draft.choices.gallery), textOf(draft.choices.card)]).toEqual(['- cb', '- ca']);
  });
});

describe('a newer state of the shop', () => {
  test('gives what was not changed here', () => {
    const draft = new PhotoDraft(photosOf());
    draft.choose('gallery', id('b'));
    // Default and order are merged separately: the gallery keeps its own b but takes the order
    // "cab", which it had not touched.
    draft.rebase(photosOf({ gallery: 'a cab', card: '- cba' }));
    expect([textOf(draft.choices.gallery), textOf(draft.choices.card)]).toEqual(['b cab', '- cba']);
  });

  test('never takes the place of a pair of defaults that was chosen here', () => {
    const draft = new PhotoDraft(photosOf({ unified: true, gallery: 'a ', card: 'a ' }));
    // Photo a already is the default, so the draft doesn't differ from its base. Only the pin set
    // by choosing keeps a when the shop moves on to b.
    draft.choose('gallery', id('a'));
    draft.rebase(photosOf({ unified: true, gallery: 'b ', card: 'b ' }));
    expect([textOf(draft.choices.gallery), textOf(draft.choices.card)]).toEqual(['a ', 'a ']);
  });

  test('must be of the same product', () => {
    expect(() => new PhotoDraft(photosOf()).rebase(photosOf({ product: 43 }))).toThrow('owner changed');
  });
});

test('eight drafts are remembered for one sign-in, as long as they differ from the shop', () => {
  const auth = {} as AuthController;
  const drafts = PhotoDrafts.of(auth, 'one');
  const remember = (product: number) => {
    const draft = new PhotoDraft(photosOf({ product }));
    draft.choose('gallery', id('b'));
    drafts.remember(draft.base.owner.key, draft);
    return draft;
  };
  const known = (product: number) => drafts.get(photosOf({ product }).owner.key) !== undefined;
  for (let product = 1; product <= 8; product++) remember(product);
  // Remembering product 1 again replaces its entry and moves it to the recent end, so nothing is
  // dropped at eight. That leaves product 2 as the oldest, and product 9 pushes it out.
  const renewed = remember(1);
  expect([1, 2, 8].map(known)).toEqual([true, true, true]);
  remember(9);
  expect([1, 2, 9].map(known)).toEqual([true, false, true]);
  // Back at the automatic choice the draft equals its base, so remembering it only removes the
  // entry.
  renewed.choose('gallery', undefined);
  drafts.remember(renewed.base.owner.key, renewed);
  expect(known(1)).toBe(false);

  // The order of these checks matters: asking for "two" replaces the drafts held for the
  // controller, so going back to "one" yields a new, empty set.
  expect(PhotoDrafts.of(auth, 'one')).toBe(drafts);
  expect(PhotoDrafts.of(auth, 'two').get(photosOf({ product: 9 }).owner.key)).toBeUndefined();
  expect(PhotoDrafts.of(auth, 'one')).not.toBe(drafts);
});
