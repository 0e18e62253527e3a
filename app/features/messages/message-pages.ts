import { intValue, type JsonObject, objectList, objectMap } from '../../base/json.ts';

/** Merges the pages of a conversation by message id, and knows where a gap between them is left. */
export class MessagePages {
  /** The oldest first. */
  messages: readonly JsonObject[];
  hasOlder = false;
  olderCursor: number | undefined;
  /** Before the message of this id others are missing, which will come with the next pages. */
  private _gapBefore = 0;

  constructor(messages: readonly JsonObject[] = []) {
    this.messages = messages;
  }

  /** The messages from the newest back to where the next older page belongs: between them none is missing. */
  get connected(): readonly JsonObject[] {
    const { _gapBefore: first, messages } = this;
    return first === 0 ? messages : messages.filter((message) => idOf(message) >= first);
  }

  put(news: readonly JsonObject[]): void {
    const all = new Map([...this.messages, ...news].map((message) => [idOf(message), message]));
    this.messages = [...all.values()].toSorted((a, b) => idOf(a) - idOf(b));
  }

  /** Takes the newest page. */
  takeNewest(reply: JsonObject): void {
    const { messages, cursor, hasMore } = readPage(reply);
    const isApart = this.messages.length > 0 && this._isApart(messages, hasMore);
    this.put(messages);
    if (isApart) this._gapBefore = Math.min(...messages.map(idOf));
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
    this._gapBefore = isApart ? Math.min(...messages.map(idOf)) : 0;
    this.olderCursor = cursor;
    this.hasOlder = hasMore;
    // A cursor that does not move back would lead round in a circle.
    if (asked === undefined || cursor === undefined || cursor < asked) return;
    this.hasOlder = false;
    this._gapBefore = 0;
  }

  private _isApart(news: readonly JsonObject[], hasMore: boolean): boolean {
    const known = new Set(this.messages.map(idOf));
    return hasMore && news.length > 0 && !news.some((message) => known.has(idOf(message)));
  }
}

function readPage(reply: JsonObject) {
  const { next_before_id: before, has_more: more } = objectMap(reply.pagination);
  const cursor = intValue(before, Number.NaN);
  const isEnd = Number.isNaN(cursor);
  return {
    messages: objectList(reply.messages).filter((message) => idOf(message) > 0),
    cursor: isEnd ? undefined : cursor,
    hasMore: more === true && !isEnd,
  };
}

export function idOf({ id }: JsonObject): number {
  return intValue(id);
}
