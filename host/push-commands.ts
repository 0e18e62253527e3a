/*
 * Turns the words of one command into an act on the host: the first word picks the case and the
 * second is its value. Most cases go to the notifications, while a catalog renewal and raw push
 * events go through the channels or a headless run. A returned text is the answer, undefined means
 * there is nothing to say, and a refusal is thrown.
 */
import type { PhoneEvent } from '../app/platform/phone-methods.ts';
import type { Host } from './host.ts';
import { readValue } from './read-value.ts';

/** What a phone's push service would send, and what the shopper does with its notifications. */
export async function answerPush(host: Host, words: readonly string[]): Promise<string | undefined> {
  const { notifications, channels, phone } = host;
  const [word, value = ''] = words;
  switch (word) {
    case undefined:
      return [
        `badge ${notifications.badge}`,
        ...notifications.shown.map(({ id, text }) => `${id} ${text}`),
      ].join('\n');
    case 'tap':
      // Without an id the first shown notification is tapped; with none shown, an empty id goes
      // in.
      if (!(await notifications.tap(value || (notifications.shown[0]?.id ?? ''))))
        throw new Error('There is no such notification');
      return undefined;
    case 'allow':
    case 'deny':
      notifications.keep({ permission: word === 'allow' ? 1 : 3 });
      return undefined;
    case 'on':
    case 'off':
      notifications.available = word === 'on';
      return undefined;
    case 'story':
      await notifications.receiveStory(value);
      return undefined;
    case 'release':
      await notifications.receiveRelease(Number(value));
      return undefined;
    case 'catalog': {
      const today = new Date().toISOString().slice(0, 10);
      if (!phone.mayRefreshCatalog) throw new Error('The phone does not allow it now');
      const { refreshWithoutPage } = await import('./headless-refresh.ts');
      // With "page" the channel is asked; otherwise the renewal runs without a page.
      const isDone =
        value === 'page'
          ? await channels.invoke('zelvora/catalog_refresh', 'refresh', today)
          : await refreshWithoutPage(host, today);
      return isDone === true ? 'The catalog is new' : 'The catalog was not renewed';
    }
    default:
      // The whole event has to fit in this one word, as JSON or bare text.
      await channels.emit(...(['zelvora/push/events', readValue(word)] as PhoneEvent));
      return undefined;
  }
}
