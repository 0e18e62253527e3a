import { beforeEach, expect, test } from 'vitest';
import { HostError, NoHandlerError } from '../../../platform/platform.ts';
import { AddressLocation } from '../address-location.ts';
import { AddressMapConfig } from '../address-map-config.ts';
import { AddressPickerState } from './address-picker-state.ts';

const config = AddressMapConfig.fromJson({
  enabled: true,
  tile_url: 'https://tiles.example/{z}/{x}/{y}',
  attribution_text: 'Map',
  attribution_url: 'https://tiles.example/',
  initial_lat: 35,
  initial_lon: 51,
  max_zoom: 15,
});
const here = new AddressLocation(35.7, 51.4);
const there = new AddressLocation(32, 53, 12);

/** A phone that looks for its position until the test says what has come of it. */
class TestLocator {
  cancelled = 0;
  find: (position?: AddressLocation) => void = () => undefined;
  fail: (error: unknown) => void = () => undefined;

  current() {
    return new Promise<AddressLocation | undefined>((resolve, reject) => {
      this.find = resolve;
      this.fail = reject;
    });
  }

  async cancel() {
    this.cancelled++;
  }
}

let locator: TestLocator;
let picker: AddressPickerState;
let map: { center: AddressLocation; zoom: number; move: (center: AddressLocation, zoom: number) => void };
beforeEach(() => {
  locator = new TestLocator();
  picker = new AddressPickerState(locator, config, undefined);
  map = {
    center: here,
    zoom: 14.5,
    move: (center, zoom) => {
      map.center = center;
      map.zoom = zoom;
    },
  };
  picker.mapReady(map);
});

test("the phone's position is taken, and the map goes there as near as it can", async () => {
  const search = picker.locate();
  expect(picker.locating).toBe(true);
  locator.find(there);
  await search;
  expect(picker).toMatchObject({ selected: there, locating: false });
  expect(map).toMatchObject({ center: there, zoom: 15 });
  picker.zoom(1);
  expect(map.zoom).toBe(15);
  picker.zoom(-1);
  expect([map.zoom, picker.selected]).toEqual([14, there]);
});

test('a point that was chosen by hand is not replaced by a position that comes later', async () => {
  const search = picker.locate();
  picker.select(here, { move: false });
  expect([picker.locating, locator.cancelled]).toEqual([false, 1]);
  locator.find(there);
  await search;
  expect(picker.selected).toBe(here);
});

test.each([
  [new HostError('permission_denied'), 'دسترسی به موقعیت داده نشد. نقطه را دستی انتخاب کنید.'],
  [new HostError('location_disabled'), 'موقعیت دستگاه خاموش است. می‌توانید نقطه را دستی انتخاب کنید.'],
  [new HostError('cancelled'), 'دریافت موقعیت متوقف شد. دوباره تلاش کنید یا نقطه را دستی انتخاب کنید.'],
  [new HostError('toString'), 'موقعیت پیدا نشد. دوباره تلاش کنید یا نقطه را دستی انتخاب کنید.'],
  [new NoHandlerError('a', 'b'), 'در این دستگاه نقطه را دستی انتخاب کنید.'],
  [undefined, 'موقعیت پیدا نشد. نقطه را روی نقشه انتخاب کنید.'],
])('without a position (%s) the shopper is told what to do', async (error, message) => {
  const search = picker.locate();
  if (error) locator.fail(error);
  else locator.find();
  await search;
  expect(picker).toMatchObject({ message, locating: false, selected: undefined });
});

test('missing tiles are told once, for as long as they are missing, and not beside another message', async () => {
  picker.lacksTiles = true;
  picker.lacksTiles = true;
  const notice = 'بخشی از نقشه بارگیری نشد. می‌توانید مختصات و نشانی را دستی وارد کنید.';
  await expect.poll(() => picker.message).toBe(notice);
  expect(picker.revision).toBe(1);
  picker.lacksTiles = false;
  await expect.poll(() => picker.message).toBeUndefined();
  picker.lacksTiles = true;
  await expect.poll(() => picker.message).toBe(notice);
  picker.select(here);
  expect(picker.message).toBeUndefined();
});
