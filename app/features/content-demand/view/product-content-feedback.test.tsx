/*
 * Renders the feedback card with varied props and compares what a shopper can read and press. The
 * table runs through show(), which reduces a card to its paragraphs plus one entry for the button,
 * written as its label and the action that a click reached. A last test keeps the card mounted
 * while its status changes, to check the live region.
 */
import { expect, test, vi } from 'vitest';
import { WithValue } from '../../../toolkit/controls/test-value.testing.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import type { ZvContentFeedbackStatus } from '../content-demand-snapshot.ts';
import { type ProductContentFeedbackProps, ZvProductContentFeedback } from './product-content-feedback.tsx';

/**
 * These spies are shared by all the cases, so show() clears them before it clicks.
 */
const act = { onRequest: vi.fn(), onRetry: vi.fn(), onRequestAgain: vi.fn() };
/**
 * Each case overrides a few of these. With them alone the card can be asked from, has one subject
 * and shows neither count nor message.
 */
const usual: ProductContentFeedbackProps = {
  requestable: true,
  tracked: false,
  subjects: ['پین‌آوت'],
  status: 'idle',
  requestCount: undefined,
  countShown: false,
  message: undefined,
  onRequest: act.onRequest,
  onRetry: act.onRetry,
  onRequestAgain: undefined,
};

/** What is written on the card, and which action its button takes: none when it can't be pressed. */
async function show(change: Partial<ProductContentFeedbackProps>) {
  const { screen } = await renderPage(<ZvProductContentFeedback {...usual} {...change} />);
  // A card that renders nothing leaves this null, and show() then returns an empty list.
  const card = document.querySelector('[data-key=product-content-feedback-surface]');
  // textContent joins the two spans of an unknown count without a space, which is why that case
  // expects the words run together.
  const texts = [...(card?.querySelectorAll('p') ?? [])].map((line) => line.textContent);
  const button = card?.querySelector('button');
  for (const action of Object.values(act)) action.mockClear();
  // A disabled button ignores click(), so no spy is called and the entry reads "disabled".
  button?.click();
  const called = Object.entries(act).find(([, action]) => action.mock.calls.length > 0)?.[0];
  // The card is looked up in the whole document; one left mounted could be found by the next case.
  await screen.unmount();
  return [...texts, ...(button ? [`[${button.textContent}] ${called ?? 'disabled'}`] : [])];
}

// Each row holds a name, the changed props and the expected entries in the order of the page. The
// subject " " is trimmed to nothing, so the first row expects no card at all.
test.each<[string, Partial<ProductContentFeedbackProps>, string[]]>([
  ['nothing to ask for and nothing asked', { subjects: [' '] }, []],
  ['an earlier request that has come to nothing', { requestable: false, tracked: true }, []],
  [
    'several subjects, some of them twice',
    { subjects: [' توضیحات', 'توضیحات ', '', 'عکس واقعی'], countShown: true },
    [
      'موارد نیازمند تکمیل',
      'توضیحات، عکس واقعی',
      '— درخواستتعداد درخواست‌ها مشخص نیست',
      '[درخواست تکمیل اطلاعات] onRequest',
    ],
  ],
  [
    'on its way',
    { status: 'sending', requestCount: 1234 },
    [
      'موارد نیازمند تکمیل',
      'پین‌آوت',
      'در حال ارسال درخواست شما…',
      '۱٬۲۳۴ درخواست',
      '[در حال ارسال درخواست] disabled',
    ],
  ],
  [
    'uncertain, in words of its own',
    { status: 'uncertain', tracked: true, message: ' کمی بعد ' },
    ['موارد نیازمند تکمیل', 'پین‌آوت', 'کمی بعد', '[بررسی وضعیت درخواست] onRetry'],
  ],
  [
    'without a connection, with words that say nothing',
    { status: 'offline', message: '  ' },
    [
      'موارد نیازمند تکمیل',
      'پین‌آوت',
      'اتصال برقرار نیست؛ درخواست شما هنوز ثبت نشده است.',
      '[تلاش دوباره] onRetry',
    ],
  ],
  [
    'taken by the shop',
    { status: 'admitted', tracked: true, message: 'کمی بعد' },
    ['درخواست تکمیل اطلاعات', 'پین‌آوت', 'درخواست شما ثبت شد.'],
  ],
  [
    'taken some time ago',
    { status: 'admitted', tracked: true, onRequestAgain: act.onRequestAgain },
    ['درخواست تکمیل اطلاعات', 'پین‌آوت', 'درخواست شما ثبت شد.', '[درخواست دوباره] onRequestAgain'],
  ],
  [
    'an earlier request, while nothing more can be asked for',
    { requestable: false, tracked: true, status: 'error', onRetry: undefined },
    [
      'پیگیری درخواست قبلی',
      'موضوع درخواست قبلی: پین‌آوت',
      'درخواست ثبت نشد؛ برای تلاش دوباره آماده‌ایم.',
      '[تلاش دوباره] disabled',
    ],
  ],
])('%s', async (_, change, expected) => {
  expect(await show(change)).toEqual(expected);
});

test('what becomes of a request is told where a screen reader already listens', async () => {
  const { screen } = await renderPage(
    <WithValue<ZvContentFeedbackStatus> start="idle">
      {(status, change) => (
        <ZvProductContentFeedback {...usual} status={status} onRequest={() => change('pending')} />
      )}
    </WithValue>,
  );
  // Taken before the click on purpose: the words must appear inside this same element, not in a
  // region that arrives together with them.
  const news = document.querySelector('[aria-live]');
  await screen.getByRole('button').click();
  // Polled, because the new status may be drawn a moment after the click.
  await expect.poll(() => news?.textContent).toMatch(/^درخواست شما در انتظار ارسال است/);
});
