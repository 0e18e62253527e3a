/*
 * Drives the photo manager's state through a desk, without drawing the dialog, and reads the
 * outcome from its state, toasts and reloaded products. Each test starts with a new office and
 * phone; a second phone of the same office plays another administrator. Broken lines are made by
 * replacing the phone's onRequest, which stays in force until it is replaced again. The desk's
 * save asks the last question and then runs the save, so it does nothing where saving isn't
 * possible.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { type AdminPhone, BackOffice } from '../back-office.testing.ts';
import { PhotoDesk } from './photo-desk.testing.ts';
import type { PhotoManagerInputs } from './photo-manager-state.ts';

let office: BackOffice;
let phone: AdminPhone;
beforeEach(async () => {
  office = new BackOffice();
  phone = await office.open();
});

/**
 * The default phone is looked up at each call, so it is the one of the running test. Desks on the
 * same phone share the drafts of its sign-in.
 */
const open = (more?: Partial<PhotoManagerInputs>, who = phone) => PhotoDesk.open(office, who, more);

describe('a photo', () => {
  test('on which the dialog was opened becomes the default, after a last question', async () => {
    // This desk only serves to learn the gallery's key of the second photo, by which the next one
    // is told what to preselect.
    const first = await open();
    const [, picture = ''] = first.pictures;
    const pictureKey = first.state.draft?.base.photos.get(picture)?.viewerPhotoKey ?? '';
    const { state, save, toasts, reloaded } = await open({ pictureKey, selectCurrent: true });
    expect(state.draft?.choices.gallery.default).toBe(picture);
    // Without the last question the step is still 'edit', and a run that is to save returns at
    // once.
    await state.run({ save: true });
    expect(state.changed).toBe(true);
    await save();
    expect([state.changed, toasts, reloaded]).toEqual([false, ['انتخاب تصاویر ثبت شد.'], [office.product]]);
    expect(state.draft?.base.roles.gallery.default).toBe(picture);
  });

  test('that the shop does not offer is told of, and nothing changes', async () => {
    const { state } = await open({ pictureKey: 'upload/2024/05/other.jpg', selectCurrent: true });
    expect(state.message).toBe('این تصویر برای پیش‌فرض انتخاب‌شده قابل استفاده نیست. تصویر دیگری انتخاب کنید.');
    expect(state.changed).toBe(false);
  });

  // Both cases end in the same catch, since a missing onSaved is turned into an error there. The
  // shop has the change by then, so a message takes the place of the success toast.
  test.each([
    ['nobody', undefined],
    ['a gallery that fails', () => Promise.reject(new Error('No network'))],
  ])('is saved also when %s shows the product anew', async (_, onSaved) => {
    const { state, choose, save, toasts } = await open({ onSaved });
    choose(0);
    await save();
    expect([state.message, toasts]).toEqual([
      'تغییر ثبت شد. نمایش تصویر تازه به دریافت دوبارهٔ کالا نیاز دارد.',
      [],
    ]);
  });
});

test('what another administrator has changed is looked at before anything takes its place', async () => {
  const [mine, theirs] = [await open(), await open({}, await office.open())];
  mine.choose(0);
  theirs.state.tab('card');
  theirs.state.change(() => theirs.state.draft?.move('card', 0, 1));
  await theirs.save();

  // My draft still rests on the revision from before their save, so the shop refuses it and the
  // step becomes 'read', which blocks saving.
  await mine.save();
  const { state, pictures } = mine;
  expect(state.message).toBe('اطلاعات سایت تغییر کرده است. تغییرهای شما حفظ شد. نسخهٔ تازه را بررسی کنید.');
  expect([state.changed, state.isOutdated, state.canSave]).toEqual([true, true, false]);
  // Reading finds another revision under a changed draft, so the new state is set aside as fresh.
  // It blocks editing until review() puts it under the draft.
  await state.run();
  expect([state.fresh !== undefined, state.editing, state.canSave]).toEqual([true, false, false]);
  state.review();
  await mine.save();
  const { roles } = state.draft?.base ?? {};
  expect(roles?.gallery.default).toBe(pictures[0]);
  expect(roles?.card.order).toEqual([pictures[2], pictures[0]]);
});

test('a draft outlives the dialog, and ends when it is thrown away', async () => {
  const { choose, pictures } = await open();
  choose(2);
  // The second desk finds the draft that the first one remembered for this product.
  const { state: again } = await open();
  expect([again.changed, again.draft?.choices.gallery.default]).toEqual([true, pictures[2]]);
  office.shop.catalog.change(office.product, { photoRevision: 2 });
  const { state: later } = await open();
  expect(later.fresh).toBeDefined();
  // The new base is the fresh state, not the one the draft began with. The clean draft is
  // remembered too, so the next desk opens without changes.
  later.discard();
  expect([later.fresh, later.changed, later.editing]).toEqual([undefined, false, true]);
  expect((await open()).state.changed).toBe(false);
});

test('after a break of the line the photos are read again by themselves, and the draft waits for the last word', async () => {
  const { state, choose, save, pictures } = await open();
  choose(1);
  // A lost connection counts as passing, which sets isCutOff; heal() does nothing without it.
  phone.onRequest = () => Promise.reject(new ConnectionError('Lost'));
  await save();
  expect(state).toMatchObject({ isCutOff: true, canSave: false });
  phone.onRequest = (_, ask) => ask();
  // The revision is the same as before, so the draft is kept and can be saved, but nothing is sent
  // until save() is called.
  await state.heal();
  expect(state).toMatchObject({ step: { kind: 'edit' }, canSave: true, message: undefined });
  await save();
  expect(state.draft?.base.roles.gallery.default).toBe(pictures[1]);
});

test('a right that was given anew wants a new reading before anything is saved', async () => {
  const { state, choose, save, toasts } = await open();
  choose(1);
  // A new profile ends the former reading, so the photos are outdated although no request failed
  // and the step is still 'edit'.
  await phone.auth.refreshProfile();
  expect([state.isOutdated, state.canSave]).toEqual([true, false]);
  await state.run();
  expect([state.isOutdated, state.canSave, state.changed]).toEqual([false, true, true]);
  await save();
  expect(toasts).toEqual(['انتخاب تصاویر ثبت شد.']);
});

test('a save whose outcome is unknown leads to a look at what the shop has', async () => {
  const { state, choose, save, pictures } = await open();
  choose(0);
  let isLost = false;
  // The first PUT reaches the shop and only its answer is lost. From then on requests fail before
  // they are sent, including the reading that follows.
  phone.onRequest = async (name, ask) => {
    if (!isLost && name.startsWith('PUT')) {
      isLost = true;
      await ask();
    }
    if (isLost) throw new ConnectionError('Lost');
    return ask();
  };
  await save();
  expect(state.message).toBe('نتیجهٔ ثبت مشخص نشد. ابتدا وضعیت سایت را دوباره بخوانید.');
  await state.run();
  expect(state.message).toBe('دریافت اطلاعات ممکن نشد. دوباره تلاش کنید.');
  phone.onRequest = (_, ask) => ask();
  await state.run();
  // The fresh state already holds my own choice. Once the draft rests on it, nothing differs any
  // more, and changed is false.
  expect(state.fresh?.roles.gallery.default).toBe(pictures[0]);
  state.review();
  expect(state.changed).toBe(false);
});

describe('the priority', () => {
  async function openPriority() {
    const desk = await open();
    desk.state.tab('priority');
    // tab() doesn't hand out its reading to wait for, but busy is set before it returns, so this
    // can't pass too early.
    await expect.poll(() => desk.state.busy).toBe(false);
    return desk;
  }

  test('is read when it is first shown, and the choice outlives another reading', async () => {
    const { state, save, toasts } = await openPriority();
    state.change(() => {
      state.chosenPriority = 'high';
    });
    await state.run();
    expect(state.chosenPriority).toBe('high');
    const colleague = await open({}, await office.open());
    colleague.state.tab('priority');
    await expect.poll(() => colleague.state.busy).toBe(false);
    colleague.state.change(() => {
      colleague.state.chosenPriority = 'urgent';
    });
    await colleague.save();
    // The choice 'high' differs from the priority known so far, so a plain reading keeps it even
    // though the shop now says 'urgent'.
    await state.run();
    expect([state.chosenPriority, state.message]).toEqual([
      'high',
      'اولویت تازه دریافت شد. انتخاب خود را پیش از ثبت بررسی کنید.',
    ]);
    await save();
    expect([state.priority?.priority, toasts]).toEqual(['high', ['اولویت عکاسی ثبت شد.']]);
    // With the list emptied, it shows that going back to the gallery sends nothing: its photos are
    // still a valid base.
    phone.requests.length = 0;
    state.tab('gallery');
    expect([state.isOutdated, phone.requests]).toEqual([false, []]);
  });

  test('is on its way at first, and offered to be read again only when that has failed', async () => {
    const { state } = await open();
    const looks: string[] = [];
    state.addListener(() => {
      // The order matters: a failure sets the step to 'read' while busy is still true, and must
      // count as failed. A first reading isn't outdated as long as it is on its way.
      const look = state.isOutdated ? 'failed' : state.busy ? 'on its way' : 'there';
      if (look !== looks.at(-1)) looks.push(look);
    });
    phone.onRequest = () => Promise.reject(new ConnectionError('Lost'));
    state.tab('priority');
    await expect.poll(() => state.busy).toBe(false);
    expect(looks).toEqual(['on its way', 'failed']);
    phone.onRequest = (_, ask) => ask();
    // Leaving the panel resets the failed step, so coming back counts as a first reading again.
    state.tab('gallery');
    await expect.poll(() => state.busy).toBe(false);
    looks.length = 0;
    state.tab('priority');
    await expect.poll(() => state.busy).toBe(false);
    expect(looks).toEqual(['on its way', 'there']);
  });

  test('waits for a proof of identity when the shop wants one', async () => {
    const { state, save } = await openPriority();
    state.change(() => {
      state.chosenPriority = 'urgent';
    });
    office.shop.switches.set('photo-write-wants-proof', 1);
    await save();
    expect([state.step.kind, state.googleConfigured, state.chosenPriority]).toEqual([
      'prove',
      false,
      'urgent',
    ]);
    // Without a client id confirmAccount() returns at once, and the answers set below would not be
    // asked for.
    phone.auth.googleServerClientId = 'shop.apps.googleusercontent.com';
    phone.auth.reauthenticateGoogle = async () => false;
    await state.confirmAccount();
    expect([state.step.kind, state.message]).toEqual(['prove', 'تأیید هویت کامل نشد. دوباره تلاش کنید.']);
    phone.auth.reauthenticateGoogle = async () => true;
    await state.confirmAccount();
    expect([state.step.kind, state.message]).toEqual([
      'read',
      'هویت تأیید شد. پیش از ثبت مجدد، اطلاعات تازه را بررسی کنید.',
    ]);
    // The proof also renews the profile and leaves the step at 'read', so saving has to wait for
    // this reading. The choice 'urgent' lasts through it.
    await state.run();
    await save();
    expect(state.priority?.priority).toBe('urgent');
  });
});

// Either way of leaving makes the state treat the dialog as closed, so the answer brings no
// message, toast or reload, while busy is still cleared.
test.each<[what: string, leave: (desk: PhotoDesk) => unknown]>([
  ['the sign-in', () => phone.auth.logout()],
  [
    'the dialog',
    (desk) => {
      desk.mounted = false;
    },
  ],
])('an answer that comes after %s has ended is dropped', async (_, leave) => {
  const desk = await open();
  desk.choose(0);
  // Holds the request back until the desk has been left, so that the answer is sure to come
  // afterwards.
  const answer = Promise.withResolvers<void>();
  phone.onRequest = async (_name, ask) => {
    await answer.promise;
    return ask();
  };
  const saving = desk.save();
  await leave(desk);
  answer.resolve();
  await saving;
  const { state, toasts, reloaded } = desk;
  expect([state.message, toasts, reloaded, state.busy]).toEqual([undefined, [], [], false]);
});
