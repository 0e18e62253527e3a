import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { openShop } from '../sample-shop/server.ts';
import { lockFolder } from './folder-lock.ts';
import { Host } from './host.ts';
import { HostServer } from './host-server.ts';
import { askLikeABrowser } from './like-a-browser.ts';
import { builtPage } from './page-files.ts';
import { atEnd, start } from './test-scene.testing.ts';

test('a damaged file that the start needs is named, with what to do', () => {
  const folder = start().host.folder.path;
  const shop = join(folder, 'shop');
  mkdirSync(shop);
  const openings: Record<string, () => unknown> = {
    [join(folder, 'damaged', 'stores.db')]: () => new Host({ folder: join(folder, 'damaged') }),
    [join(folder, 'lock.db')]: () => lockFolder(folder),
    [join(shop, 'shop.db')]: () => openShop({ folder: shop }),
  };
  mkdirSync(join(folder, 'damaged'));
  for (const [file, open] of Object.entries(openings)) {
    writeFileSync(file, 'no database, but as long as one: '.repeat(1000));
    expect(open).toThrow(`${file} is damaged (file is not a database). Put a good copy in its place`);
  }
  const key = join(folder, 'secrets.key');
  writeFileSync(key, '');
  expect(() => new Host({ folder })).toThrow(`${key} is damaged (0 bytes instead of 32)`);
});

test('a page that cannot be made says why', async () => {
  const folder = join(start().host.folder.path, 'damaged');
  const first = new Host({ folder });
  const { set } = first.stores.preferencesService();
  for (let n = 0; n < 100; n++) await set({ key: `key ${n}`, value: 'x'.repeat(1000) });
  await first.close();
  const file = join(folder, 'stores.db');
  writeFileSync(file, readFileSync(file).fill(1, 8192));

  const host = new Host({ folder });
  atEnd(() => host.close());
  const site = join(folder, 'site');
  mkdirSync(site);
  writeFileSync(join(site, 'index.html'), '<head></head>');
  const page = builtPage(() => server, site);
  const server: HostServer = new HostServer(host, page.handler, async () => '');
  await server.listen(0);
  atEnd(() => server.close());
  const answer = await askLikeABrowser(server.address());
  expect([answer.status, await answer.text()]).toEqual([500, expect.stringContaining(`${file} is damaged`)]);
});

test('a preference that cannot be read is a missing one', async () => {
  const { host } = start();
  const folder = host.folder.path;
  const long = 'x'.repeat(5000);
  const database = new DatabaseSync(join(folder, 'stores.db'));
  const insert = database.prepare('INSERT INTO preferences (key, value) VALUES (?, ?)');
  const broken = { cut: '{"a', map: '{"a":1}', nothing: 'null', mixed: '["a",1]', long: `"${long}` };
  for (const [key, value] of Object.entries({
    first: '1',
    ...broken,
    bootstrap: `"${long}"`,
    last: `"${long}"`,
  })) {
    insert.run(key, value);
  }
  database.close();

  expect(host.pageStart().preferences).toEqual([
    ['first', 1],
    ['bootstrap', long],
    ['last', long],
  ]);
  // What is too long for the page's start is only read when somebody asks for it.
  expect(host.pageStart(4096).preferences).toEqual([
    ['first', 1],
    ['long', null],
    ['bootstrap', long],
    ['last', null],
  ]);
  expect(['cut', 'long', 'last'].map((key) => host.stores.storedText(key))).toEqual([null, null, long]);
});
