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
    metered: () => ({ metered: value !== 'off' }),
    space: () => ({ freeBytes: number * 2 ** 20 }),
    speed: () => ({ bytesPerSecond: number * 1000 }),
    permission: () => ({ installAllowed: value !== 'off' }),
    notifications: () => ({ notificationsAllowed: value !== 'off' }),
    fail: () => ({ failure: value || 'download_unavailable' }),
  };
  if (word === 'tap') await updates.tap();
  else if (word === 'check') await updates.check();
  else if (Object.hasOwn(set, word)) {
    if (['space', 'speed'].includes(word) && !(number > 0)) throw new Error('That is no amount');
    Object.assign(conditions, set[word]?.());
  } else if (word !== '') throw new Error(`Updates know no ${word}`);
  return JSON.stringify({ ...conditions, status: await updates.status() }, null, 2);
}
