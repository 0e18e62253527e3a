import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Page } from '../../../app-state/page.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';
import { Form } from '../../../toolkit/controls/form.tsx';
import { FormChecks } from '../../../toolkit/controls/form-checks.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { AddressField } from '../address-field.ts';
import { AddressMapConfig } from '../address-map-config.ts';
import { MapTiles } from '../map-tiles.ts';
import { SavedAddress } from '../saved-address.ts';
import { SavedAddressRepository } from '../saved-address-repository.ts';
import { AddressFormField } from './address-form-field.tsx';
import { chooseSavedAddress } from './choose-saved-address.ts';
import { LeafletMap } from './leaflet-map.ts';

const homeAddress = {
  ...{ country: 'IR', state: 'THR', city: 'تهران' },
  ...{ address_1: 'خیابان گلستان', address_2: '', postcode: '1457893210' },
};

/** An empty page of a shopper who has just opened an account, from which others are opened. */
async function open() {
  const channels = { 'zelvora/location': { currentPosition: () => null, cancel: () => null } };
  return openHub(await createBrowserTestPlatform({ account: 'new', channels }));
}

test('an address is written once, with its point, and can be chosen at once', async () => {
  const { screen, pages } = await open();
  const chosen = chooseSavedAddress(pages, undefined);
  const back = screen.getByRole('button', { name: 'بازگشت' }).last();
  await screen.getByRole('button', { name: 'افزودن نشانی' }).click();
  await expect.element(screen.getByLabelText('شهر *')).toBeVisible();
  await back.click();
  await screen.getByRole('button', { name: 'افزودن نشانی' }).click();
  const choose = async (field: string, option: string) => {
    await screen.getByRole('combobox', { name: field }).click();
    await screen.getByRole('option', { name: option, exact: true }).click();
  };
  await choose('استان', 'تهران');
  await screen.getByLabelText('نشانی دقیق *').fill('خیابان گلستان');
  await screen.getByLabelText('نام نشانی *').fill('خانه');
  await screen.getByLabelText('کد پستی *').fill('۱۲۳');
  await screen.getByRole('button', { name: 'ذخیره نشانی' }).click();
  // The first field that needs another look is ready for it.
  await expect.element(screen.getByText('شهر را وارد کنید.')).toBeVisible();
  await expect.element(screen.getByLabelText('شهر *')).toHaveFocus();
  await expect.element(screen.getByText('کد پستی باید ۱۰ رقم باشد.')).toBeVisible();
  await userEvent.keyboard('تهران');
  await expect.element(screen.getByText('شهر را وارد کنید.')).not.toBeInTheDocument();
  await screen.getByLabelText('کد پستی *').fill('۱۲۳۴۵۶۷۸۹۰');
  await expect.element(screen.getByLabelText('کد پستی *')).toHaveValue('1234567890');

  // Without a map there are other ways.
  await screen.getByRole('button', { name: 'انتخاب روی نقشه' }).click();
  await expect.element(screen.getByText(/^نقشه در دسترس نیست/)).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'تأیید موقعیت نشانی' })).toBeDisabled();
  // A screen reader hears only of news in what it already knows.
  const news = screen.getByRole('status');
  await expect.element(news).toBeEmptyDOMElement();
  await screen.getByRole('button', { name: 'موقعیت فعلی من' }).click();
  await expect.element(news).toHaveTextContent('موقعیت پیدا نشد. نقطه را روی نقشه انتخاب کنید.');
  await screen.getByRole('button', { name: 'ورود مختصات' }).click();
  await screen.getByLabelText('عرض جغرافیایی').fill('۹۰٫۵');
  await screen.getByLabelText('طول جغرافیایی').fill('۵۱٫۴');
  await screen.getByRole('button', { name: 'انتخاب نقطه' }).click();
  await expect.element(screen.getByText('مختصات معتبر وارد کنید')).toBeVisible();
  await screen.getByLabelText('عرض جغرافیایی').fill('۳۵٫۷');
  await screen.getByRole('button', { name: 'انتخاب نقطه' }).click();
  await screen.getByRole('button', { name: 'تأیید موقعیت نشانی' }).click();
  await expect.element(screen.getByText('35.700000, 51.400000')).toBeVisible();

  await screen.getByRole('button', { name: 'ذخیره نشانی' }).click();
  const address = await chosen;
  expect(address).toBeInstanceOf(SavedAddress);
  expect(address?.json).toMatchObject({ label: 'خانه', city: 'تهران', location: { lat: 35.7, lon: 51.4 } });
});

test('who has saved and gets no answer reads why where she has pressed', async () => {
  const { screen, pages, hub, host, platform } = await open();
  const book = new SavedAddressRepository(hub.auth, platform.secureStore);
  await book.save(await book.list(), undefined, { ...homeAddress, label: 'خانه' });
  void pages.open({ kind: 'addresses', section: 'billing' });
  await screen.getByRole('button', { name: /^خانه/ }).click();
  const save = screen.getByRole('button', { name: 'ذخیره نشانی' });
  await expect.element(save).toBeVisible();
  save.element().scrollIntoView();
  await host.network.loseNextAnswer('/account/addresses');
  await save.click();
  const wayOn = screen.getByRole('button', { name: 'بازگشت برای بررسی ذخیره' });
  await expect.element(wayOn).toBeInViewport({ ratio: 1 });
  await expect.element(screen.getByRole('alert')).toBeInViewport({ ratio: 1 });
  expect(wayOn.element().previousElementSibling).toBe(screen.getByRole('alert').element());
});

test('by keys one goes on beside an address that was deleted', async () => {
  const { screen, pages, hub, platform } = await open();
  const book = new SavedAddressRepository(hub.auth, platform.secureStore);
  for (const label of ['خانه', 'کار', 'انبار'])
    await book.save(await book.list(), undefined, { ...homeAddress, label });
  pages.open({ kind: 'addressChoice', addressMap: undefined });
  const menu = screen.getByRole('button', { name: 'کارهای نشانی کار' });
  await expect.element(menu).toBeVisible();
  (menu.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('menuitem', { name: 'حذف نشانی' })).toBeVisible();
  await userEvent.keyboard('{End}{Enter}');
  const sure = screen.getByRole('dialog').getByRole('button', { name: 'حذف' });
  await expect.element(sure).toBeVisible();
  (sure.element() as HTMLElement).focus();
  // The answer takes longer than the question needs to go.
  const { request } = hub.auth;
  vi.spyOn(hub.auth, 'request').mockImplementation(async (...asked) => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    return request.apply(hub.auth, asked);
  });
  await userEvent.keyboard('{Enter}');
  await expect.element(menu).not.toBeInTheDocument();
  await expect.element(screen.getByRole('button', { name: /^انبار/ })).toHaveFocus();
});

test('a number that the phone fills in with its country fits once it is written as at home', async () => {
  const reported: string[] = [];
  const screen = await render(
    <Form checks={new FormChecks()}>
      <AddressFormField
        field={new AddressField({ key: 'phone', label: 'تلفن', max_length: 11 }, {})}
        enabled
        markRequired
        onChanged={(text) => reported.push(text)}
      />
    </Form>,
  );
  const field = screen.getByLabelText('تلفن');
  await field.fill('+98 912 345 6789');
  await expect.element(field).toHaveValue('۰۹۱۲۳۴۵۶۷۸۹');
  (field.element() as HTMLInputElement).setSelectionRange(4, 4);
  await userEvent.keyboard('5');
  await expect.element(field).toHaveValue('۰۹۱۲۳۴۵۶۷۸۹');
  expect(new Set(reported)).toEqual(new Set(['09123456789']));
});

test('the map follows the finger, and the point is what lies under the pin', async () => {
  const { screen, pages, hub } = await open();
  const addressMap = AddressMapConfig.fromJson(hub.bootstrap.address_map);
  expect(addressMap).toBeDefined();
  const page: Page = { kind: 'addressLocation', addressMap, initial: undefined };
  const { result } = pages.open(page);
  const map = screen.getByRole('application', { name: 'نقشه' });
  await expect.poll(() => map.element().querySelectorAll('img').length).toBeGreaterThan(0);
  const confirm = screen.getByRole('button', { name: 'تأیید موقعیت نشانی' });
  await expect.element(confirm).toBeDisabled();
  await map.click({ position: { x: 100, y: 150 } });
  await expect.element(confirm).toBeEnabled();
  await screen.getByRole('button', { name: 'بزرگ‌نمایی' }).click();
  await confirm.click();
  const point = await result;
  expect(point).toMatchObject({ lat: expect.closeTo(35.7, 1), lon: expect.closeTo(51.4, 1) });
  expect(point).not.toMatchObject({ lon: 51.4 });
});

test('a map that is closed while it glides falls silent', async () => {
  const failures: string[] = [];
  const listener = (event: ErrorEvent) => {
    event.stopImmediatePropagation();
    failures.push(event.message);
  };
  window.addEventListener('error', listener, { capture: true });
  onTestFinished(() => window.removeEventListener('error', listener, { capture: true }));
  const { platform, hub } = await open();
  const config = AddressMapConfig.fromJson(hub.bootstrap.address_map);
  if (!config) throw new Error('The shop lends no map');
  const { container } = await render(<div style={{ blockSize: 300 }} />);
  const map = new LeafletMap(container.firstElementChild as HTMLElement, {
    config,
    tiles: new MapTiles(platform, config.tileUrl),
    initial: config.initial,
    animates: () => true,
    onTap: () => undefined,
    onGesture: () => undefined,
  });
  map.move(map.center, map.zoom + 1);
  await new Promise<void>(afterFrame);
  map.dispose();
  await new Promise((resolve) => setTimeout(resolve, 300)); // a glide takes 250
  expect(failures).toEqual([]);
});
