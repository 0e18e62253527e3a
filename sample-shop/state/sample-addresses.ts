import type { JsonObject } from '../../app/base/json.ts';
import { home } from './sample-accounts.ts';

/** The address books that a new shop begins with, by account. */
export const sampleAddresses: ReadonlyMap<number, readonly JsonObject[]> = new Map<
  number,
  readonly JsonObject[]
>([
  [
    101,
    [
      {
        ...home,
        label: 'خانه',
        location: { lat: 35.7012, lon: 51.4013 },
      },
      {
        label: 'محل کار',
        country: 'IR',
        state: 'THR',
        city: 'تهران',
        address_1: 'میدان بهار، ساختمان نور، پلاک ۴۸',
        address_2: '',
        postcode: '1416634793',
      },
      {
        label: 'خانه پدری',
        country: 'IR',
        state: 'ESF',
        city: 'کاشان',
        address_1: 'بلوار باغستان، بن‌بست شقایق، پلاک ۷',
        address_2: '',
        postcode: '8713645529',
      },
    ],
  ],
]);
