import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { AppState } from '../app-state/app-state.ts';
import { ValueNotifier } from '../base/change-notifier.ts';
import { WorkerPictureDecoder } from '../data/images/picture-decoder.ts';
import { PublicImages } from '../data/images/public-images.ts';
import { StoreRepository } from '../data/store-repository.ts';
import { ZvPhotoScope } from '../design/photos/photo-scope.tsx';
import { ZvToastHost } from '../design/toasts/toast-host.tsx';
import { createBrowserTestPlatform } from '../platform/browser-test-platform.ts';
import { TestDevice } from '../toolkit/test-device.ts';
import { renderPage } from '../toolkit/test-page.tsx';
import { StoreScreen } from './store-screen.tsx';
import '../design/theme.css';

async function open() {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  const images = new PublicImages(platform, new WorkerPictureDecoder());
  const state = new AppState(new StoreRepository(platform), { platform });
  onTestFinished(() => {
    state.repository.dispose();
    dispose();
  });
  const page = await renderPage(
    <StoreScreen state={state} catalogDialog={new ValueNotifier<string | undefined>(undefined)} />,
    new TestDevice(),
    (pages) => (
      <ZvPhotoScope images={images} channels={platform.channels}>
        <ZvToastHost>{pages}</ZvToastHost>
      </ZvPhotoScope>
    ),
  );
  await state.initialize();
  const { screen } = page;
  const goTo = (name: string) =>
    screen.getByRole('navigation').getByRole('button', { name, exact: true }).click();
  return { ...page, state, goTo };
}

test('a letter never waits for the list, and the shopper finds every tab as she left it', async () => {
  const { screen, stack, state, device, goTo } = await open();
  await goTo('جستجو');
  const field = screen.getByRole('searchbox', { name: 'نام محصول، مدل یا کد کالا' });
  const results = screen.getByRole('list', { name: 'محصولات' });
  await expect.element(results.getByRole('listitem').first()).toBeVisible();

  // The letter is there before the list has moved.
  await field.click();
  const shown = { letter: '', hadResults: false };
  field.element().addEventListener('input', () => {
    queueMicrotask(() => {
      shown.letter = (field.element() as HTMLInputElement).value;
      shown.hadResults = results.elements().length > 0;
    });
  });
  await userEvent.keyboard('e');
  expect(shown).toEqual({ letter: 'e', hadResults: true });
  await userEvent.keyboard('sp32');
  await expect.element(screen.getByText('در حال جست‌وجو برای esp32')).toBeInTheDocument();
  await expect.element(screen.getByRole('heading', { name: 'نتایج جستجو' })).toBeVisible();
  await expect.element(results.getByRole('listitem').first()).toBeVisible();
  expect(state.query.search).toBe('esp32');

  const scroller = results.element().parentElement?.closest<HTMLElement>('[tabindex="-1"]');
  scroller?.scrollTo(0, 500);
  await goTo('علاقه‌ها');
  await expect.element(screen.getByText('علاقه‌ها همراه حساب شما')).toBeVisible();
  await goTo('سبد خرید');
  expect([device.back(), state.tab, device.back(), state.tab]).toEqual([true, 2, true, 1]);
  await expect.element(results).toBeVisible();
  expect(scroller?.scrollTop).toBe(500);
  expect([device.back(), state.tab, device.back(), stack.canPop]).toEqual([true, 0, false, false]);
});
