import type { Host } from '../host.ts';
import type { Page } from '../host-channels.ts';

/** Reference count of who wants the window kept out of screenshots. What a page has asked for ends with it. */
export function productPhotoSecurity({ channels }: Host) {
  const held = new Map<Page, Set<string>>();
  return channels.answer('zelvora/product-photo-security', {
    acquire: (token, page) => {
      if (typeof token !== 'string' || !/^[0-9a-f]{32}$/.test(token)) return false;
      const tokens = held.get(page) ?? new Set();
      if (!held.has(page)) void page.closed.then(() => held.delete(page));
      held.set(page, tokens.add(token));
      return true;
    },
    release: (token, page) => {
      if (typeof token === 'string') held.get(page)?.delete(token);
      return null;
    },
  });
}
