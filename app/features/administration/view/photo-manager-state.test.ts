import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import { Product } from '../../../domain/product.ts';
import { type AdminPhone, BackOffice } from '../back-office.testing.ts';
import { PhotoOwner } from '../photo-owner.ts';
import { type PhotoManagerInputs, PhotoManagerState } from './photo-manager-state.ts';

let office: BackOffice;
let phone: AdminPhone;
let toasts: string[];
let reloaded: number[];
/** The photos of the product as the shop names them: on white, on the measuring grid, and close. */
let pictures: string[];
beforeEach(async () => {
  office = new BackOffice();
  phone = await office.open();
  toasts = [];
  reloaded = [];
});

async function open(more: Partial<PhotoManagerInputs> = {}, who = phone) {
  const dialog = {
    mounted: true as boolean,
    isCurrent: true,
    toasts: { add: ({ text }: { text: string }) => toasts.push(text) } as unknown as ToastPresenter,
    device: undefined,
  } satisfies ViewContext;
  const { sku = '' } = office.shop.catalog.product(office.product) ?? {};
  const inputs: PhotoManagerInputs = {
    controller: who.auth,
    owner: PhotoOwner.from(new Product({ id: office.product, sku })) as PhotoOwner,
    productName: office.title,
    sessionIdentity: who.auth.sessionIdentity ?? '',
    pictureKey: '',
    selectCurrent: false,
    onSaved: async (id) => void reloaded.push(id),
    ...more,
  };
  const state = new PhotoManagerState(inputs, dialog);
  await state.run();
  pictures = [...(state.draft?.base.photos.keys() ?? [])];
  return Object.assign(state, { dialog });
}

async function save(state: PhotoManagerState): Promise<void> {
  state.confirm(true);
  await state.run({ save: true });
}

const choose = (state: PhotoManagerState, at: number) =>
  state.change(() => state.draft?.choose(state.role, pictures[at]));

describe('a photo', () => {
  test('on which the dialog was opened becomes the default, after a last question', async () => {
    const { draft } = await open();
    const pictureKey = draft?.base.photos.get(pictures[1] ?? '')?.viewerPhotoKey ?? '';
    const state = await open({ pictureKey, selectCurrent: true });
    expect(state.draft?.choices.gallery.default).toBe(pictures[1]);
    await state.run({ save: true });
    expect(state.changed).toBe(true);
    await save(state);
    expect([state.changed, toasts, reloaded]).toEqual([false, ['انتخاب تصاویر ثبت شد.'], [office.product]]);
    expect(state.draft?.base.roles.gallery.default).toBe(pictures[1]);
  });

  test('that the shop does not offer is told of, and nothing changes', async () => {
    const state = await open({ pictureKey: 'upload/2024/05/other.jpg', selectCurrent: true });
    expect(state.message).toBe('این تصویر برای پیش‌فرض انتخاب‌شده قابل استفاده نیست. تصویر دیگری انتخاب کنید.');
    expect(state.changed).toBe(false);
  });

  test.each([
    ['nobody', undefined],
    ['a gallery that fails', () => Promise.reject(new Error('No network'))],
  ])('is saved also when %s shows the product anew', async (_, onSaved) => {
    const state = await open({ onSaved });
    choose(state, 0);
    await save(state);
    expect([state.message, toasts]).toEqual([
      'تغییر ثبت شد. نمایش تصویر تازه به دریافت دوبارهٔ کالا نیاز دارد.',
      [],
    ]);
  });
});

test('what another administrator has changed is looked at before anything takes its place', async () => {
  const [mine, theirs] = [await open(), await open({}, await office.open())];
  choose(mine, 0);
  theirs.tab('card');
  theirs.change(() => theirs.draft?.move('card', 0, 1));
  await save(theirs);

  await save(mine);
  expect(mine.message).toBe('اطلاعات سایت تغییر کرده است. تغییرهای شما حفظ شد. نسخهٔ تازه را بررسی کنید.');
  expect([mine.changed, mine.needsRead, mine.canSave]).toEqual([true, true, false]);
  await mine.run();
  expect([mine.fresh !== undefined, mine.editing, mine.canSave]).toEqual([true, false, false]);
  mine.review();
  await save(mine);
  const { roles } = mine.draft?.base ?? {};
  expect(roles?.gallery.default).toBe(pictures[0]);
  expect(roles?.card.order).toEqual([pictures[2], pictures[0]]);
});

test('a draft outlives the dialog, and ends when it is thrown away', async () => {
  choose(await open(), 2);
  const again = await open();
  expect([again.changed, again.draft?.choices.gallery.default]).toEqual([true, pictures[2]]);
  office.shop.catalog.change(office.product, { photoRevision: 2 });
  const later = await open();
  expect(later.fresh).toBeDefined();
  later.discard();
  expect([later.fresh, later.changed, later.editing]).toEqual([undefined, false, true]);
  expect((await open()).changed).toBe(false);
});

test('a save whose outcome is unknown leads to a look at what the shop has', async () => {
  const state = await open();
  choose(state, 0);
  let isLost = false;
  phone.onRequest = async (name, ask) => {
    if (!isLost && name.startsWith('PUT')) {
      isLost = true;
      await ask();
    }
    if (isLost) throw new ConnectionError('Lost');
    return ask();
  };
  await save(state);
  expect(state.message).toBe('نتیجهٔ ثبت مشخص نشد. ابتدا وضعیت سایت را دوباره بخوانید.');
  await state.run();
  expect(state.message).toBe('دریافت اطلاعات ممکن نشد. دوباره تلاش کنید.');
  phone.onRequest = (_, ask) => ask();
  await state.run();
  expect(state.fresh?.roles.gallery.default).toBe(pictures[0]);
  state.review();
  expect(state.changed).toBe(false);
});

describe('the priority', () => {
  async function openPriority() {
    const state = await open();
    state.tab(undefined);
    await expect.poll(() => state.busy).toBe(false);
    return state;
  }

  test('is read when it is first shown, and the choice outlives another reading', async () => {
    const state = await openPriority();
    state.change(() => {
      state.chosenPriority = 'high';
    });
    await state.run();
    expect([state.chosenPriority, state.message]).toEqual([
      'high',
      'اولویت تازه دریافت شد. انتخاب خود را پیش از ثبت بررسی کنید.',
    ]);
    await save(state);
    expect([state.priority?.priority, toasts]).toEqual(['high', ['اولویت عکاسی ثبت شد.']]);
    phone.requests.length = 0;
    state.tab('gallery');
    expect([state.stale, phone.requests]).toEqual([false, []]);
  });

  test('waits for a proof of identity when the shop wants one', async () => {
    const state = await openPriority();
    state.change(() => {
      state.chosenPriority = 'urgent';
    });
    office.shop.switches.set('photo-write-wants-proof', 1);
    await save(state);
    expect([state.reauth, state.googleConfigured, state.chosenPriority]).toEqual([true, false, 'urgent']);
    phone.auth.googleServerClientId = 'shop.apps.googleusercontent.com';
    phone.auth.reauthenticateGoogle = async () => false;
    await state.confirmAccount();
    expect([state.reauth, state.message]).toEqual([true, 'تأیید هویت کامل نشد. دوباره تلاش کنید.']);
    phone.auth.reauthenticateGoogle = async () => true;
    await state.confirmAccount();
    expect([state.reauth, state.needsRead, state.message]).toEqual([
      false,
      true,
      'هویت تأیید شد. پیش از ثبت مجدد، اطلاعات تازه را بررسی کنید.',
    ]);
    await state.run();
    await save(state);
    expect(state.priority?.priority).toBe('urgent');
  });
});

test.each<[what: string, leave: (state: Awaited<ReturnType<typeof open>>) => unknown]>([
  ['the sign-in', () => phone.auth.logout()],
  [
    'the dialog',
    ({ dialog }) => {
      dialog.mounted = false;
    },
  ],
])('an answer that comes after %s has ended is dropped', async (_, leave) => {
  const state = await open();
  choose(state, 0);
  const answer = Promise.withResolvers<void>();
  phone.onRequest = async (_name, ask) => {
    await answer.promise;
    return ask();
  };
  const saving = save(state);
  await leave(state);
  answer.resolve();
  await saving;
  expect([state.message, toasts, reloaded, state.busy]).toEqual([undefined, [], [], false]);
});
