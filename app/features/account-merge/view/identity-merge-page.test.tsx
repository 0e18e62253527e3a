/*
 * Feeds hand-made review models to the merge page and checks which texts appear, which buttons can
 * be pressed and which callbacks they call. No controller takes part: the callbacks are mocks, so
 * the page moves on only when a test shows the next model or time runs out.
 */
import { expect, test, vi } from 'vitest';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../../toolkit/test-device.testing.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { MergeReviewModel } from '../merge-review-model.ts';
import { IdentityMergePage, type IdentityMergePageProps } from './identity-merge-page.tsx';
import '../../../design/theme/theme.css';

type Actions = Omit<IdentityMergePageProps, 'model'>;

const counts = { cart_lines: 1, orders: 1200, favorites: 2, requests: 0, tickets: undefined, drafts: 0 };
/**
 * A plan that can be confirmed once consent is given; the tests spread it and change a field or
 * two. It expires ten minutes (600,000 ms) after the module loads, so expiry doesn't interfere
 * unless a test sets its own time.
 */
const review = {
  phase: 'review',
  planId: 'plan',
  revision: 'r1',
  expiresAt: Date.now() + 600_000,
  googleProven: true,
  phoneProven: true,
  phoneMasked: '+98912***0001',
  emailMasked: 'n***@mail.example',
  sourceCounts: { ...counts, tickets: 0 },
  targetCounts: { ...counts, tickets: 0 },
  stagedDrafts: 2,
  cartChoices: ['combine'],
  addressChoices: ['keep_target_fill_empty'],
} satisfies Partial<MergeReviewModel>;

/**
 * The page stays mounted while the notifier's value is replaced, so its own state, such as the
 * consent tick, meets the new model just as it would in the app.
 */
function Page({ shown, actions }: { shown: ValueNotifier<MergeReviewModel>; actions: Actions }) {
  return <IdentityMergePage model={useListenable(shown, ({ value }) => value)} {...actions} />;
}

/**
 * Renders one page and returns the means to drive it. Calling show builds a whole new model from
 * its argument alone: fields left out are not carried over from the one before.
 */
async function open(fields: ConstructorParameters<typeof MergeReviewModel>[0], device?: TestDevice) {
  const shown = new ValueNotifier(new MergeReviewModel(fields));
  const actions = {
    onRefresh: vi.fn(),
    onVerifyGoogle: vi.fn(),
    onVerifyPhone: vi.fn(),
    onRecover: vi.fn(),
    onDone: vi.fn(),
    onConfirm: vi.fn(async () => undefined),
    onRetry: vi.fn(),
    onRevise: vi.fn(),
    onSignIn: vi.fn(),
    onDiscardCheckout: vi.fn(),
  } satisfies Actions;
  const { screen } = await renderPage(<Page shown={shown} actions={actions} />, device);
  const show = (next: typeof fields) => {
    shown.value = new MergeReviewModel(next);
  };
  return { screen, actions, show, button: (name: string) => screen.getByRole('button', { name }) };
}

test('nothing is merged without the shopper’s word, which holds only for what she has read', async () => {
  const { screen, actions, show, button } = await open(review);
  const consent = screen.getByRole('checkbox');
  // The 1200 orders are expected in Persian digits with the Persian thousands separator.
  expect(screen.getByRole('list').element().textContent).toContain('۱٬۲۰۰');
  await expect.element(button('تأیید ادغام')).toBeDisabled();
  await consent.click();
  await expect.element(button('تأیید ادغام')).toBeEnabled();
  // Only the revision differs, r1 to r2, so it alone must take the tick away: the consent was
  // given to r1.
  show({ ...review, revision: 'r2' });
  await expect.element(consent).not.toBeChecked();
  await consent.click();
  await button('تأیید ادغام').click();
  expect(actions.onConfirm).toHaveBeenCalledOnce();
  // The revision stays r2 here, so the disabled checkbox comes from the blocker and not from a
  // changed plan.
  show({ ...review, revision: 'r2', blockers: ['در حال پرداخت است.'] });
  await expect.element(consent).toBeDisabled();
  await expect.element(screen.getByText('در حال پرداخت است.')).toBeVisible();
});

test('a plan that runs out under the shopper’s eyes asks for another look', async () => {
  // Half a second ahead, the plan is still valid when the page opens. No new model follows, so the
  // page has to notice the expiry by itself; the assertion retries until the text is there.
  const { screen, actions, button } = await open({ ...review, expiresAt: Date.now() + 500 });
  await expect.element(screen.getByText('برای ادامه، وضعیت حساب‌ها را دوباره بررسی کنید.')).toBeVisible();
  await button('بررسی دوباره').click();
  expect(actions.onRefresh).toHaveBeenCalledOnce();
});

test('what has to be settled first can be looked at again as soon as it is', async () => {
  const { actions, button } = await open({ ...review, conflicts: ['یکی از سفارش‌ها در حال پرداخت است.'] });
  await button('بررسی دوباره').click();
  expect(actions.onRefresh).toHaveBeenCalledOnce();
});

test('with large text the button follows what is read instead of covering it', async () => {
  // At this scale 10 points become 16. The confirm button must then be found inside the review
  // list, where it scrolls with the text.
  const { screen } = await open(review, new TestDevice({ scaleText: (points) => points * 1.6 }));
  const list = screen.container.querySelector('[data-key="identity-merge-review"]');
  expect(list?.querySelector('[data-key="merge-confirm"]')).not.toBeNull();
});

test('the phone is proved after the Google account', async () => {
  const { screen, actions, show, button } = await open({ phase: 'proofRequired' });
  await expect.element(button('تأیید شماره')).toBeDisabled();
  await expect.element(screen.getByText('پس از تأیید Google، تأیید شماره فعال می‌شود.')).toBeVisible();
  await button('تأیید Google').click();
  // Pressing the Google button only calls a mock. It is this model that reports the proof and lets
  // the phone button be pressed.
  show({ phase: 'proofRequired', googleProven: true });
  await button('تأیید شماره').click();
  expect([actions.onVerifyGoogle, actions.onVerifyPhone].map(({ mock }) => mock.calls.length)).toEqual([
    1, 1,
  ]);
});

// Each row gives the end of the title, the model's fields and the buttons left enabled, in page
// order. In the last row both canRevise and canRetry are set, yet only the fresh review is offered
// beside the check of the outcome: a refused merge isn't continued.
test.each([
  ['is being asked for', { busy: true }, []],
  ['is open', { canRetry: true }, ['بررسی نتیجه', 'ادامه درخواست قبلی']],
  ['can be learned only by phone', { needsSignIn: true }, ['ورود برای بازیابی', 'بررسی نتیجه']],
  ['is a refusal', { canRevise: true, canRetry: true }, ['بررسی نتیجه', 'بررسی تازه']],
])('what can be done while the outcome %s', async (_, fields, names) => {
  const { screen } = await open({ phase: 'uncertain', ...fields });
  // Counts a button as disabled by either the native state or aria-disabled. The lists are
  // compared whole, so an extra enabled button fails the test too.
  const enabled = () =>
    screen
      .getByRole('button')
      .elements()
      .filter((button) => !button.matches(':disabled, [aria-disabled=true]'))
      .map(({ textContent }) => textContent);
  await expect.poll(enabled).toEqual(names);
});
