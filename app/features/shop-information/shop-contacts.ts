import { type JsonObject, objectList, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { Uri } from '../../base/uri.ts';
import { persianPhoneDisplay, telephoneUri } from '../../design/text/phone-numbers.ts';
import { businessDirectionsUri, isStoreDirectionsHttpsUri } from './store-directions.ts';

/** One way to reach the shop. */
export interface ShopContact {
  readonly kind: 'address' | 'phone' | 'email' | 'hours';
  readonly title: string;
  /** What is shown, and copied. */
  readonly value: string;
  /** Leads to another application. */
  readonly uri?: string | undefined;
}

/** The ways to reach the shop that its business information gives, the address first. */
export function shopContacts(business: JsonObject): readonly ShopContact[] {
  const address = plainText(business.address);
  const email = textForm(business.email);
  const hours = plainText(business.hours);
  return [
    ...(address === ''
      ? []
      : [
          {
            kind: 'address' as const,
            title: 'نشانی فروشگاه',
            value: address,
            uri: businessDirectionsUri(business)?.toString(),
          },
        ]),
    ...objectList(business.phones).flatMap(phoneContact),
    ...(email.includes('@')
      ? [{ kind: 'email' as const, title: 'ایمیل', value: email, uri: mailUri(email) }]
      : []),
    ...(hours === '' ? [] : [{ kind: 'hours' as const, title: 'ساعت پاسخ‌گویی', value: hours }]),
  ];
}

/** Only what can dial, write a mail or show a place may leave the application. */
export function mayLaunch(address: string): boolean {
  if (/^(?:tel|geo|mailto):/i.test(address)) return true;
  const uri = Uri.parse(address);
  return uri !== undefined && isStoreDirectionsHttpsUri(uri);
}

/** Nothing for a number that can't be dialled. */
function phoneContact({ number, extension, label }: JsonObject): ShopContact[] {
  const text = textForm(number);
  const uri = telephoneUri(text, textForm(extension));
  if (uri === undefined) return [];
  const title = plainText(label) || 'تماس با فروشگاه';
  return [{ kind: 'phone', title: persianPhoneDisplay(title), value: persianPhoneDisplay(text), uri }];
}

/** A "?" or "&" in the address must not add a subject or another receiver. */
function mailUri(email: string): string {
  return `mailto:${encodeURIComponent(email.toWellFormed()).replaceAll('%40', '@')}`;
}
