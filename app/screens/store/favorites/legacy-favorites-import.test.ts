/*
 * Plays one import through by hand, with two open promises standing for the shopper's answer and
 * for the outcome of the import. A test settles them in the order it needs and changes the
 * signed-in identity between the steps. What happened is then read from the identities noted at
 * each import and from the text on the toast card.
 */
import { expect, test } from 'vitest';
import { FakeClock, settle } from '../../../base/fake-clock.testing.ts';
import { ZvNativeFeedback } from '../../../design/native-feedback.ts';
import { plainLook } from '../../../design/theme/plain-look.testing.ts';
import { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import { LegacyFavoritesImport } from './legacy-favorites-import.ts';

function open() {
  const auth = { hasAccount: true, sessionIdentity: 'one' as string | undefined };
  const answer = Promise.withResolvers<boolean>();
  const question = Promise.withResolvers<boolean>();
  const clock = new FakeClock();
  const toasts = new ToastPresenter(new ZvNativeFeedback(undefined, () => plainLook), undefined, clock);
  const imports: string[] = [];
  const legacy = new LegacyFavoritesImport({
    auth,
    // Notes who is signed in at the moment of the call, so the list shows both how often the
    // import ran and for whom.
    importLegacyFavorites: () => {
      imports.push(auth.sessionIdentity ?? '');
      return answer.promise;
    },
  } as unknown as ConstructorParameters<typeof LegacyFavoritesImport>[0]);
  const context = { mounted: true, isCurrent: true, toasts, device: undefined };
  const run = () => legacy.run(context, () => question.promise);
  return { auth, clock, answer, question, imports, run, told: () => toasts.card?.text };
}

test.each([
  [true, 'علاقه‌های قبلی در حساب شما ذخیره شدند.'],
  [false, 'افزودن علاقه‌های قبلی در انتظار همگام‌سازی است.'],
  [undefined, 'افزودن علاقه‌های قبلی کامل نشد. دوباره تلاش کنید.'],
])('an import that ends with %s is told as it ended, and runs once', async (saved, message) => {
  const { clock, answer, question, imports, run, told } = open();
  // Both runs pass the first `isRunning` check, as neither has an answer yet. The check after the
  // question is what stops the second one.
  const running = [run(), run()];
  question.resolve(true);
  await settle();
  await clock.advance(200);
  expect([imports, told()]).toEqual([['one'], 'در حال ذخیره علاقه‌های قبلی…']);
  // `run` turns a rejection into `undefined`, which sets a failure apart from `false`, the result
  // that waits for synchronisation.
  if (saved === undefined) answer.reject(new Error('Offline'));
  else answer.resolve(saved);
  await Promise.all(running);
  await settle();
  expect(told()).toBe(message);
});

test('an answer given after another shopper has signed in moves nothing', async () => {
  const { auth, question, imports, run } = open();
  const running = run();
  // `run` has already read 'one' as the owner, because it does so before it first awaits.
  auth.sessionIdentity = 'two';
  question.resolve(true);
  await running;
  expect(imports).toEqual([]);
});

test('a result that belongs to another shopper is not told', async () => {
  const { auth, answer, question, run, told } = open();
  const running = run();
  question.resolve(true);
  // Lets the import start while 'one' is still signed in. Without this step `run` would stop right
  // after the question, and the dismissal of the loading toast would go untested.
  await settle();
  auth.sessionIdentity = undefined;
  answer.resolve(true);
  await running;
  expect(told()).toBeUndefined();
});
