/*
 * Tries `BluetoothAir` on real temporary folders, which are all that the phones have in common:
 * what one instance advertises, another one over the same folder can read. The tests cover foreign
 * files in that folder, two phones sending one product, and codes that collide or are many.
 */
import { spawnSync } from 'node:child_process';
import { symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { BluetoothAir } from './bluetooth-air.ts';
import { start } from './test-scene.testing.ts';

test('what others leave in the shared folder holds nobody up and is no sender', () => {
  const folder = start().host.folder.temporary;
  const air = new BluetoothAir(folder);
  air.advertise('123456', 'https://a.example/', 60_000);
  // Opening a named pipe for reading waits until somebody writes to it, and here nobody does. The
  // status is checked because without the pipe the test would prove nothing.
  expect(spawnSync('mkfifo', [join(folder, 'pipe.json')]).status).toBe(0);
  // Well formed and not yet expired, so the content alone gives no reason to pass this sender
  // over.
  const beacon = JSON.stringify({ code: '654321', url: 'https://b.example/', until: Date.now() + 60_000 });
  writeFileSync(join(folder, 'endless.json'), beacon);
  // Lengthens the file with zeros to 2 ** 33 bytes, that is 8 GiB, after the valid beginning.
  truncateSync(join(folder, 'endless.json'), 2 ** 33);
  // A link whose target never comes to an end when it is read.
  symlinkSync('/dev/zero', join(folder, 'zero.json'));
  expect([air.codes, air.read('123456'), air.read('654321')]).toEqual([
    ['123456'],
    'https://a.example/',
    undefined,
  ]);
});

test('two phones that send the same product have two codes', async () => {
  const phones = [start(), start()];
  const codes = await Promise.all(
    phones.map(({ host, platform }) => {
      // Both phones use the folder of the first one, and so each can notice the other.
      host.phone.air = phones[0]?.host.folder.temporary ?? '';
      return new Promise((resolve) => {
        // Stands in for the phone's side of the channel and catches the code that the host chose
        // for sending.
        platform.channels.handle('zelvora/product-ble', (_, argument) => {
          resolve((argument as { code?: string }).code);
          return null;
        });
        const product = { session: 1, productId: 7, sku: '12345678' };
        void platform.channels.invoke('zelvora/product-ble', 'send', product);
      });
    }),
  );
  // One of the two keeps the SKU as its code; the set below shows that the other had to take a
  // different one.
  expect(codes).toContain('12345678');
  expect(new Set(codes).size).toBe(2);
  // A fresh instance finds both codes in the folder. Both lists are sorted, as the order doesn't
  // matter.
  expect(new BluetoothAir(phones[0]?.host.folder.temporary ?? '').codes.toSorted()).toEqual(codes.toSorted());
});

test('nobody is chosen where two send under one code, and nobody is hidden by many others', () => {
  const air = new BluetoothAir(start().host.folder.temporary);
  const codes = [1, 2, 3, 4, 5, 6, 7, 8].map((number) => `${number}`.repeat(6));
  for (const code of codes) air.advertise(code, `https://a.example/${code}`, 60_000);
  const seen = [0, 1].flatMap((turn) => air.codesInTurn(turn));
  // Two turns bring twelve codes for eight senders: four are repeats, and no sender is left out.
  expect([seen.length, new Set(seen)]).toEqual([12, new Set(codes)]);
  air.advertise('111111', 'https://b.example/', 60_000);
  air.advertise('222222', 'https://a.example/222222', 60_000);
  // 111111 now leads to two addresses and is answered with nothing, while 222222 was advertised
  // twice with the same address and stays readable.
  expect([air.read('111111'), air.read('222222')]).toEqual([undefined, 'https://a.example/222222']);
});
