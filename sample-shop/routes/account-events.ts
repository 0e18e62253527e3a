/*
 * Answers an account's request for news after a cursor. A first read replies at once if there is
 * anything to tell; otherwise the request may be parked until an event of that account, its
 * timeout or the end of the shop, and is then read again. The parked requests are held in one set,
 * so that closing the shop can release them.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import { BadRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';

const most = 100;

/** Long polling for an account's events after a cursor: the answer waits for the next one, or until its time is over. */
export function accountEventRoutes(shop: Shop): void {
  const { accounts, events, clock, router } = shop;
  shop.offer(() => ({ capabilities: { account_events: true, account_events_sse: true } }));
  const waiting = new Set<(isOpen: boolean) => void>();
  shop.atEnd(() => {
    for (const end of [...waiting]) end(false);
  });

  // With 130 events of this account it tells 100 and returns the id of the 100th as cursor, so the
  // next request goes on at the 101st. With 100 or fewer the cursor jumps to the newest event of
  // all, which passes over those of other accounts.
  const read = (accountId: number, cursor: number): JsonObject => {
    const all = events.after(cursor);
    if (!all) return { cursor: events.cursor, events: [], reset: true, has_more: false };
    const mine = all.filter((event) => event.account === accountId);
    const told = mine.slice(0, most);
    const hasMore = mine.length > most;
    return {
      cursor: hasMore ? (told.at(-1)?.id ?? cursor) : events.cursor,
      events: told.map(({ kind, eventId }) => ({ event: kind, event_id: eventId })),
      reset: false,
      has_more: hasMore,
    };
  };

  /** Ends with the account's next event, and at the latest after some seconds; false when the shop closes. */
  const nextEvent = (accountId: number, seconds: number) =>
    new Promise<boolean>((resolve) => {
      // Whichever of timer, event or closing comes first cancels the other two, so nothing stays
      // behind for a request that is over.
      const end = (isOpen: boolean) => {
        timer.cancel();
        stop();
        waiting.delete(end);
        resolve(isOpen);
      };
      const timer = clock.after(seconds * 1000, () => end(true));
      const stop = events.listen((event) => {
        if (event.account === accountId) end(true);
      });
      waiting.add(end);
    });

  router.api('GET', '/account/events', async (request) => {
    const { accountId } = accounts.require(request);
    const cursor = Number(request.query.get('cursor') ?? Number.NaN);
    const wait = Number(request.query.get('wait') ?? 0);
    // A missing cursor is NaN and fails here; the range of wait is negated as a whole so that NaN
    // fails too.
    if (!Number.isSafeInteger(cursor) || cursor < 0 || !(wait >= 0 && wait <= 20)) {
      throw new BadRequest(400, 'invalid_cursor');
    }
    let news = read(accountId, cursor);
    const isQuiet = news.reset === false && (news.events as JsonObject[]).length === 0;
    // When the shop closes, the empty news already read is sent without a second read.
    if (isQuiet && wait > 0 && (await nextEvent(accountId, wait))) news = read(accountId, cursor);
    return request.header('accept') === 'text/event-stream' ? eventAnswer(news) : jsonAnswer(news);
  });
}

function eventAnswer(news: JsonObject): Answer {
  const text = `event: account.events\nid: ${String(news.cursor)}\ndata: ${JSON.stringify(news)}\n\n`;
  return {
    status: 200,
    headers: { 'content-type': 'text/event-stream', 'cache-control': 'no-store' },
    body: Buffer.from(text),
  };
}
