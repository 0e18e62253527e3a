/*
 * Lets pages and dialogs fail on purpose inside a real page stack and checks what the shopper is
 * left with. `around` supplies the toast host and the context through which the stack obtains
 * `PageFailure`, and the replaced `reportError` collects the errors. A failed page offers a retry
 * or the way back, while a failed dialog disappears with a message.
 */
import type { ReactNode } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { reportError } from '../../base/report-error.ts';
import { ZvToastHost } from '../../design/toasts/ready-toast-host.testing.ts';
import { dialogRoute } from '../../toolkit/overlays/dialog.tsx';
import { RouteFailureContext } from '../../toolkit/pages/failure-boundary.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { PageFailure } from './page-failure.tsx';

// Vitest moves this above the imports, so the failure boundary already gets the replacement when
// it is loaded.
vi.mock('../../base/report-error.ts', () => ({ reportError: vi.fn() }));
// The replacement is shared by the tests of this file, and calls left over from one would show up
// in the next.
beforeEach(() => void vi.mocked(reportError).mockClear());

const reported = () => vi.mocked(reportError).mock.calls.map(([error]) => (error as Error).message);

const around = (pages: ReactNode) => (
  <ZvToastHost>
    <RouteFailureContext value={(route, retry) => <PageFailure route={route} retry={retry} />}>
      {pages}
    </RouteFailureContext>
  </ZvToastHost>
);

/**
 * Fails at every drawing, so a retry could not help and only leaving does.
 */
function Broken(): ReactNode {
  throw new Error('This page can not be drawn');
}

test('a page whose code did not come can be tried again or left; the one below is unharmed', async () => {
  const { screen, stack } = await renderPage('فروشگاه', undefined, around);
  let attempts = 0;
  const Page = lazyScreen<{ name: string }>(async () => {
    // Only the first load fails, so the button has to start the loading anew rather than draw the
    // remembered failure again.
    if (attempts++ === 0) throw new Error('No connection');
    return ({ name }) => <h1>{name}</h1>;
  });
  stack.open({ view: () => <Page name="محصول" /> });
  await screen.getByRole('button', { name: 'تلاش دوباره' }).click();
  await expect.element(screen.getByRole('heading', { name: 'محصول' })).toBeVisible();
  stack.open({ view: () => <Broken /> });
  await screen.getByRole('button', { name: 'بازگشت' }).click();
  await expect.element(screen.getByRole('heading', { name: 'محصول' })).toBeVisible();
  expect(reported()).toEqual(['No connection', 'This page can not be drawn']);
});

test('a dialog that can not be drawn closes and says so', async () => {
  const { screen, stack } = await renderPage('فروشگاه', undefined, around);
  // Waiting for `closed` without any click shows that the dialog goes away by itself.
  await stack.open(dialogRoute({ label: 'پرسش', view: () => <Broken /> })).closed;
  await expect.element(screen.getByText('این بخش باز نشد.')).toBeVisible();
});
