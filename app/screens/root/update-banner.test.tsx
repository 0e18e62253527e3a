import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import type { DirectUpdates } from './direct-updates.ts';
import { Gates } from './gates.ts';
import { UpdateBanner } from './update-banner.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

test('the bar leads to the page of updates, and is not there on that page', async () => {
  const navigator = new PageStackController({ view: () => 'خانه' });
  // With no lock, no block and no required update, and the shopper welcomed, only the open page
  // decides whether the bar shows.
  const clientSupport = { hasVerifiedLock: false, blocksStore: false, requiresUpdate: false };
  const hub = { settings: { welcomed: true }, clientSupport };
  const gates = new Gates({ hub, navigator } as unknown as ConstructorParameters<typeof Gates>[0]);
  // Joins the stack to the gates by hand, so that each push and pop reaches isUpdateOpen.
  navigator.addListener(gates.sync);
  const root = { navigator, gates, clock: new FakeClock(), platform: { device: new TestDevice() } };
  const service = Object.assign(new ChangeNotifier(), { status: { enabled: true, verifiedReady: true } });
  const screen = await render(
    <UpdateBanner
      root={root as unknown as ZelvoraAppState}
      updates={{ service } as unknown as DirectUpdates}
    />,
  );
  const seen = () => expect.poll(() => screen.container.textContent);
  void navigator.push({ view: () => 'تنظیمات' });
  await seen().toBe('به‌روزرسانی آمادهٔ نصب است.نصب');
  // The name of the page, not its content, is what marks it as the page of updates.
  void navigator.push({ name: '#update', view: () => 'به‌روزرسانی برنامه' });
  await seen().toBe('');
  navigator.pop();
  await seen().toBe('به‌روزرسانی آمادهٔ نصب است.نصب');
});
