/*
 * Turns typed words into changes of the simulated phone's update conditions, or into a tap or a
 * check, and answers with the state that results. The buttons carry orders in the same syntax, so
 * a word renamed in one function must be renamed in the other. Without any word nothing changes
 * and the state is only reported.
 */
import type { PhoneUpdates, UpdateConditions } from './phone-updates.ts';

/** What the developer says of updates, and does in the place of the shopper. */
export async function answerUpdate(
  updates: PhoneUpdates,
  words: readonly string[],
): Promise<string | undefined> {
  const [word = '', value = ''] = words;
  const { conditions } = updates;
  const number = Number(value);
  const set: Readonly<Record<string, () => Partial<UpdateConditions>>> = {
    // Anything but "off" switches it on, even a missing value.
    metered: () => ({ metered: value !== 'off' }),
    // Given in MiB: `space 8192` becomes 8,589,934,592 bytes.
    space: () => ({ freeBytes: number * 2 ** 20 }),
    speed: () => ({ bytesPerSecond: number * 1000 }),
    permission: () => ({ installAllowed: value !== 'off' }),
    notifications: () => ({ notificationsAllowed: value !== 'off' }),
    fail: () => ({ failure: value || 'download_unavailable' }),
  };
  if (word === 'tap') await updates.tap();
  else if (word === 'check') await updates.check();
  else if (Object.hasOwn(set, word)) {
    // Written as a negation so that it also catches NaN, which a word like "much" gives. A missing
    // value counts as 0 and is refused too.
    if (['space', 'speed'].includes(word) && !(number > 0)) throw new Error('That is no amount');
    Object.assign(conditions, set[word]?.());
  } else if (word !== '') throw new Error(`Updates know no ${word}`);
  return JSON.stringify({ ...conditions, status: await updates.status() }, null, 2);
}

/** The same as buttons: each says what it will do. */
export function updateSwitches({ conditions }: PhoneUpdates): readonly { order: string; text: string }[] {
  const { metered, installAllowed, freeBytes } = conditions;
  // The limit of 1 GiB lies between the two orders below, 1 MiB and 8 GiB, so each press turns the
  // button into its opposite.
  const isFull = freeBytes < 2 ** 30;
  return [
    { order: 'check', text: 'جست‌وجوی نسخهٔ تازه' },
    metered
      ? { order: 'metered off', text: 'اینترنت نامحدود شود' }
      : { order: 'metered on', text: 'اینترنت حجمی شود' },
    isFull
      ? { order: 'space 8192', text: 'فضای گوشی خالی شود' }
      : { order: 'space 1', text: 'فضای گوشی پر شود' },
    installAllowed
      ? { order: 'permission off', text: 'اجازهٔ نصب گرفته شود' }
      : { order: 'permission on', text: 'اجازهٔ نصب داده شود' },
    { order: 'fail download_unavailable', text: 'دریافت بعدی ناموفق شود' },
    { order: 'tap', text: 'لمس اعلان به‌روزرسانی' },
  ];
}
