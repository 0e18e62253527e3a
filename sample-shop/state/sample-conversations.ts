/*
 * Makes up the support conversations of one account, dated backwards from the `now` it is given.
 * `sampleConversations` builds 26 short ones in a loop and two by hand. `talk` fills in the
 * messages, drawing role and text through `chance`, and `pick` turns such a draw into a line of
 * one of the lists.
 */
import { chance } from '../catalog/chance.ts';

const minute = 60_000;
const day = 24 * 60 * minute;

export interface SampleMessage {
  readonly role: 'customer' | 'support';
  readonly body: string;
  readonly createdAt: number;
}

/** What the staff does by itself with a conversation that somebody has just opened. */
export type StaffHabit = 'answers' | 'closes';

export interface SampleConversation {
  readonly account: number;
  readonly subject: string;
  readonly body: string;
  readonly status: string;
  readonly createdAt: number;
  readonly unread: number;
  readonly habit?: StaffHabit;
  readonly messages: readonly SampleMessage[];
}

const questions = [
  'سلام، این ماژول با ولتاژ 3.3V هم کار می‌کند؟',
  'ممنون. برای ESP32-S3 کدام آنتن را پیشنهاد می‌کنید؟',
  'بسته هنوز نرسیده است. کد پیگیری را دوباره بررسی می‌کنید؟',
  'یک سؤال دیگر: مقاومت‌های pull-up روی برد هست یا باید جدا بگذارم؟',
  'کتابخانه را نصب کردم ولی در Arduino IDE خطای timeout می‌گیرم. سیم SDA به پایه GPIO21 و SCL به GPIO22 وصل است و تغذیه هم از خود برد گرفته‌ام. کابل را هم عوض کردم و فرقی نکرد.',
  'بله، همین است.',
  'چند عدد از BME280 موجود دارید؟ برای یک کارگاه آموزشی ۲۵ عدد لازم داریم.',
  'فاکتور رسمی هم می‌فرستید؟',
];
const answers = [
  'سلام. بله، محدودهٔ کار آن 3.0V تا 5.5V است.',
  'بررسی کردیم؛ بسته امروز به مرکز توزیع رسیده و فردا تحویل می‌شود.',
  'روی برد دو مقاومت 4.7k هست و به چیز دیگری نیاز ندارید.',
  'لطفاً سرعت I2C را روی 100kHz بگذارید و آدرس 0x76 را امتحان کنید. اگر باز هم پاسخی نگرفتید، خروجی برنامهٔ I2C Scanner را برای ما بنویسید تا دقیق‌تر راهنمایی کنیم.',
  'بله، همراه سفارش ارسال می‌شود.',
  'موجود است. برای تعداد بالا تخفیف هم داریم.',
  'خواهش می‌کنم. موفق باشید.',
];
const subjects = [
  'پیگیری سفارش',
  'خرابی ماژول رله',
  'راهنمایی برای انتخاب باتری Li-Ion',
  'فاکتور رسمی شرکت',
  'زمان موجود شدن Raspberry Pi',
  'تعویض سنسور & بازگشت وجه',
];

/**
 * The draw is scaled to an index: 0.5 over eight questions gives the fifth.
 */
function pick(lines: readonly string[], ...words: readonly (string | number)[]): string {
  return lines[Math.floor(chance(...words) * lines.length)] ?? '';
}

/** A few messages on some days, many on others, from the first day until the last. */
function talk(name: string, count: number, from: number, until: number): SampleMessage[] {
  return Array.from({ length: count }, (_, place) => {
    const role = chance(name, place, 'who') < 0.55 ? 'customer' : 'support';
    // Nine messages make a sitting, seven minutes apart, so a full one spans 56 minutes.
    const sitting = Math.floor(place / 9);
    // Sittings are spread evenly by the share of messages before them. With 300 messages there are
    // 34, each starting 3% of the span after the last, and the final one at 99%. Up to nine
    // messages all belong to the first sitting, which starts at `from`. A count of 0 never gets
    // here, so nothing is divided by it.
    const start = from + ((until - from) * sitting * 9) / count;
    return {
      role,
      body: pick(role === 'customer' ? questions : answers, name, place),
      createdAt: Math.floor(start + (place % 9) * 7 * minute),
    };
  });
}

/** The conversations that a new shop remembers: one of 300 messages among many short ones. */
export function sampleConversations(now: number): readonly SampleConversation[] {
  const short = Array.from({ length: 26 }, (_, place): SampleConversation => {
    // One every six days, from 9 days ago at place 0 to 159 days ago at place 25. The message
    // count runs from 0 to 4 and round again, so some have nothing but their opening text.
    const createdAt = now - (place * 6 + 9) * day;
    return {
      account: 101,
      subject: pick(subjects, 'subject', place),
      body: pick(questions, 'opening', place),
      status: place % 3 === 0 ? 'open' : 'closed',
      createdAt,
      unread: 0,
      messages: talk(`short ${place}`, place % 5, createdAt + 40 * minute, createdAt + day),
    };
  });
  const long: SampleConversation = {
    account: 101,
    subject: 'راه‌اندازی ESP32-S3 با نمایشگر TFT',
    body: 'سلام، برای یک پروژهٔ خانگی چند قطعه از شما گرفته‌ام و در راه‌اندازی آن‌ها کمک می‌خواهم.',
    status: 'answered',
    createdAt: now - 210 * day,
    unread: 2,
    habit: 'answers',
    messages: talk('long', 300, now - 209 * day, now - 60 * minute),
  };
  // Its single message is from support, which agrees with `unread`.
  const closing: SampleConversation = {
    account: 101,
    subject: 'پرسش دربارهٔ ضمانت منبع تغذیه',
    body: 'ضمانت این منبع تغذیه از روز خرید حساب می‌شود یا از روز تحویل؟',
    status: 'open',
    createdAt: now - 2 * day,
    unread: 1,
    habit: 'closes',
    messages: [{ role: 'support', body: 'از روز تحویل حساب می‌شود.', createdAt: now - 2 * day + 50 * minute }],
  };
  // The short ones were built newest first and are turned round. The long one comes last although
  // it was opened first, so the list as a whole isn't sorted by `createdAt`.
  return [...short.toReversed(), closing, long];
}
