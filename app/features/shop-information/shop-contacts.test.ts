/*
 * Checks which contacts come out of the shop's business information, in what order and with which
 * links, and which addresses may be opened outside the application. Contacts are compared as
 * title, value and link.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import type { JsonObject } from '../../base/json.ts';
import { mayLaunch, shopContacts } from './shop-contacts.ts';

const shown = (business: JsonObject) =>
  shopContacts(business).map(({ title, value, uri }) => [title, value, uri]);

test('every way to the shop is shown as people write it, and leads to the right application', () => {
  // Of the five phones two remain: the text is no object, "12" can't be dialled, and the entry
  // with a nine-digit extension gives no link either.
  const business: JsonObject = {
    address: 'تهران، <br>خیابان جمهوری',
    location: { latitude: 35.5, longitude: 51.25 },
    name: 'زلورا',
    phones: [
      { number: '02112345678', label: 'فروش <b>1</b>', extension: 12 },
      { number: 9121234567 },
      { number: '+98 912 123 4567', extension: '123456789' },
      'not a phone',
      { number: '12' },
    ],
    email: 'info?cc=a@b.example',
    hours: '9 تا 18',
    about: 'ما',
  };
  // In the mail link "?" and "=" are encoded and "@" is not, so the whole text stays one receiver,
  // while the value shown keeps its plain form.
  expect(shown(business)).toEqual([
    ['نشانی فروشگاه', 'تهران، خیابان جمهوری', expect.stringMatching(/^geo:35\.5,51\.25\?q=/)],
    ['فروش ۱', '۰۲۱-۱۲۳۴۵۶۷۸', 'tel:+982112345678,12'],
    ['تماس با فروشگاه', '۰۹۱۲۱۲۳۴۵۶۷', 'tel:+989121234567'],
    ['ایمیل', 'info?cc=a@b.example', 'mailto:info%3Fcc%3Da@b.example'],
    ['ساعت پاسخ‌گویی', '9 تا 18', undefined],
  ]);
});

// An address with an unacceptable map link is still shown, just without a link.
test.each<[JsonObject, unknown[]]>([
  [{ about: 'ما' }, []],
  [{ email: 'no address', phones: {} }, []],
  [{ address: 'اینجا', map_url: 'javascript:alert(1)' }, [['نشانی فروشگاه', 'اینجا', undefined]]],
])('%j has only what can be used', (business, contacts) => {
  expect(shown(business)).toEqual(contacts);
});

test.each([
  ['tel:+982112345678', true],
  ['mailto:a@b.example', true],
  ['geo:1,2', true],
  [`https://${buildSettings.mapLinkHost}/abc`, true],
  ['https://other.example/abc', false],
  ['intent:abc', false],
  ['javascript:alert(1)', false],
])('%s may leave the application: %s', (address, expected) => {
  expect(mayLaunch(address)).toBe(expected);
});
