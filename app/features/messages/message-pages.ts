import { intValue, type JsonObject, objectMap } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { SupportMessage } from './support-message.ts';

/** Merges the pages of a conversation by message id, and knows where a gap between them is left. */
export class MessagePages {
  /** The oldest first. */
  messages: readonly SupportMessage[];
  hasOlder = false;
  olderCursor: number | undefined;
  /** Before the message of this id others are missing, which will come with the next pages. */
  private _gapBefore = 0;

  constructor(messages: readonly SupportMessage[] = []) {
    this.messages = messages;
  }

  /** The messages from the newest back to where the next older page belongs: between them none is missing. */
  get connected(): readonly SupportMessage[] {
    const { _gapBefore: first, messages } = this;
    return first === 0 ? messages : messages.filter(({ id }) => id >= first);
  }

  put(news: readonly SupportMessage[]): void {
    const all = new Map(this.messages.map((message) => [message.id, message]));
    for (const message of news) {
      const known = all.get(message.id);
      // What says the same stays the same object, so that views draw only what is new.
      if (!known || !sameJson(known.json, message.json)) all.set(message.id, message);
    }
    this.messages = [...all.values()].toSorted((a, b) => a.id - b.id);
  }

  /** Takes the newest page. */
  takeNewest(reply: JsonObject): void {
    const { messages, cursor, hasMore } = readPage(reply);
    const isApart = this.messages.length > 0 && this._isApart(messages, hasMore);
    this.put(messages);
    if (isApart) this._gapBefore = Math.min(...messages.map(({ id }) => id));
    // Older pages that are there already keep their end, unless others are missing in between.
    else if (this.olderCursor !== undefined) return;
    this.olderCursor = cursor;
    this.hasOlder = hasMore;
  }

  /** Takes the page that was asked for with `olderCursor`. */
  takeOlder(reply: JsonObject): void {
    const asked = this.olderCursor;
    const { messages, cursor, hasMore } = readPage(reply);
    const isApart = this._gapBefore > 0 && this._isApart(messages, hasMore);
    this.put(messages);
    this._gapBefore = isApart ? Math.min(...messages.map(({ id }) => id)) : 0;
    this.olderCursor = cursor;
    this.hasOlder = hasMore;
    // A cursor that does not move back would lead round in a circle.
    if (asked === undefined || cursor === undefined || cursor < asked) return;
    this.hasOlder = false;
    this._gapBefore = 0;
  }

  private _isApart(news: readonly SupportMessage[], hasMore: boolean): boolean {
    const known = new Set(this.messages.map(({ id }) => id));
    return hasMore && news.length > 0 && !news.some(({ id }) => known.has(id));
  }
}

function readPage(reply: JsonObject) {
  const { next_before_id: before, has_more: more } = objectMap(reply.pagination);
  const cursor = intValue(before, Number.NaN);
  const isEnd = Number.isNaN(cursor);
  return {
    messages: SupportMessage.listOf(reply.messages),
    cursor: isEnd ? undefined : cursor,
    hasMore: more === true && !isEnd,
  };
}
