import type { JsonObject } from '../../app/base/json.ts';

export interface SampleAccount {
  readonly id: number;
  /** Without one the account can only be reached through its Google account. */
  readonly phone: string | undefined;
  readonly firstName: string;
  readonly lastName: string;
  readonly email: string;
  readonly googleLinked?: boolean;
  /** The shopper has verified this phone, which belongs to another account, and must decide how to go on. */
  readonly phoneInReview?: string;
  /** Where orders are billed to, for who has ordered before. */
  readonly address?: JsonObject;
  readonly capabilities?: JsonObject;
  /** What the shop says of an account that is not active. */
  readonly suspension?: JsonObject;
}

/** Where the first shopper lives. */
export const home: JsonObject = {
  country: 'IR',
  state: 'THR',
  city: 'تهران',
  address_1: 'خیابان گلستان، کوچه نسترن، پلاک ۱۲',
  address_2: 'طبقه ۳، واحد ۵',
  postcode: '1457893210',
};

/** The shoppers that every new shop knows. Any other phone is a new shopper, who can open an account. */
export const sampleAccounts: readonly SampleAccount[] = [
  {
    id: 101,
    phone: '+989120000001',
    firstName: 'سارا',
    lastName: 'احمدی',
    email: 'sara@mail.example',
    address: home,
  },
  {
    id: 102,
    phone: '+989120000002',
    firstName: 'رضا',
    lastName: 'مرادی',
    email: 'reza@mail.example',
    suspension: {
      status: 'suspended',
      until: null,
      reason:
        'چند سفارش تحویل گرفته نشده است. برای رفع تعلیق به تلفن پشتیبانی زنگ بزنید. شمارهٔ آن پایین صفحه‌های وب‌سایت فروشگاه است.',
    },
  },
  {
    id: 103,
    phone: '+989120000003',
    firstName: 'مینا',
    lastName: 'کریمی',
    email: 'mina@mail.example',
    googleLinked: true,
    capabilities: { admin_currency: true, admin_product_title: true, admin_product_photos: true },
  },
  {
    id: 104,
    phone: undefined,
    firstName: 'نیما',
    lastName: 'صادقی',
    email: 'nima@mail.example',
    googleLinked: true,
  },
  {
    id: 105,
    phone: undefined,
    firstName: 'لیلا',
    lastName: 'رستمی',
    email: 'leila@mail.example',
    googleLinked: true,
    phoneInReview: '+989120000001',
  },
];
