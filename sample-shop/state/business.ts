import { buildSettings } from '../../app/base/build-settings.ts';
import type { JsonObject } from '../../app/base/json.ts';

const phone = '02100000000';

/** Where the shop is and how it is reached, as it tells everybody. */
export const business: JsonObject = {
  name: 'فروشگاه زلورا',
  address: 'تهران، خیابان جمهوری، نرسیده به پل حافظ، پاساژ الکترونیک، طبقهٔ همکف',
  hours: 'شنبه تا چهارشنبه ۹ تا ۱۸<br>\nپنجشنبه ۹ تا ۱۴',
  email: `info@${buildSettings.storeHost}`,
  phones: [
    { number: phone, label: 'فروش و پیگیری سفارش' },
    { number: phone, extension: '3', label: 'پشتیبانی فنی' },
  ],
  about:
    'زلورا قطعه و ابزار الکترونیک را برای دانشجو، تعمیرکار و سازنده یک‌جا جمع کرده است. هر کالا پیش از ارسال آزمایش می‌شود.',
  location: { latitude: 35.6997, longitude: 51.4115 },
};

/** At the foot of every page of the web site. */
export const supportLine = `پشتیبانی: <a href="tel:${phone}"><bdi dir="ltr">021 0000 0000</bdi></a>`;
