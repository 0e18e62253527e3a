import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { useQuietChange } from './use-quiet-change.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

function Bar({ root, news }: { root: ZelvoraAppState; news: ValueNotifier<string | undefined> }) {
  return useQuietChange(
    root,
    useListenable(news, ({ value }) => value),
  );
}

test('a bar above the pages comes with the next page, or at once while nobody looks', async () => {
  const device = new TestDevice();
  const navigator = new PageStackController({ view: () => 'خانه' });
  const root = { navigator, platform: { device } } as unknown as ZelvoraAppState;
  const news = new ValueNotifier<string | undefined>('نسخهٔ تازه');
  const screen = await render(<Bar root={root} news={news} />);
  expect(screen.container.textContent).toBe('');
  void navigator.push({ view: () => 'کالا' });
  await expect.poll(() => screen.container.textContent).toBe('نسخهٔ تازه');
  device.state = 'paused';
  news.value = undefined;
  await expect.poll(() => screen.container.textContent).toBe('');
  news.value = 'نسخهٔ تازه‌تر';
  await expect.poll(() => screen.container.textContent).toBe('نسخهٔ تازه‌تر');
});
