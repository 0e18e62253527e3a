/*
 * Reads an untyped push message into fields with known types. Small readers each take one JSON
 * value: absent or null becomes a default, a fitting value is kept or converted, and other values
 * throw a `FormatError`. `record` combines readers into one for an object, so nested parts are
 * read by the same rules. `RemoteMessage.parse` runs the outermost one, and a single bad field
 * rejects the whole message.
 */
import { FormatError } from '../../base/errors.ts';
import { isInteger, isJsonObject, type JsonObject, type JsonValue, textForm } from '../../base/json.ts';

type Reader = (value: JsonValue | undefined) => JsonValue;

function wrong(): never {
  throw new FormatError('Invalid push message');
}

const isAbsent = (value: JsonValue | undefined): value is null | undefined =>
  value === undefined || value === null;
const text: Reader = (value) => (isAbsent(value) ? null : typeof value === 'string' ? value : wrong());
const integer: Reader = (value) => (isAbsent(value) ? null : isInteger(value) ? value : wrong());
const flag: Reader = (value) => (isAbsent(value) ? false : typeof value === 'boolean' ? value : wrong());
const number: Reader = (value) => (isAbsent(value) ? 0 : typeof value === 'number' ? value : wrong());
const map: Reader = (value) => (isAbsent(value) ? {} : isJsonObject(value) ? { ...value } : wrong());
const texts: Reader = (value) => {
  if (isAbsent(value)) return [];
  // One item that is not a string rejects the whole list. An accepted array is returned itself,
  // not copied.
  return Array.isArray(value) && value.every((item) => typeof item === 'string') ? value : wrong();
};
const instant: Reader = (value) => {
  if (isAbsent(value)) return null;
  // Takes whole milliseconds as a number or as digits in a string, so "1700000000000" gives
  // 1700000000000. The `Date` check below also rejects numbers beyond the range a date can hold.
  const milliseconds = /^[+-]?[0-9]+$/.test(textForm(value)) ? Number(value) : Number.NaN;
  return Number.isNaN(new Date(milliseconds).getTime()) ? wrong() : milliseconds;
};

const record =
  (readers: Readonly<Record<string, Reader>>): Reader =>
  (value) => {
    if (isAbsent(value)) return null;
    if (!isJsonObject(value)) return wrong();
    // Walks the readers, not the input: unknown keys are dropped, and missing ones appear with
    // their default.
    return Object.fromEntries(Object.entries(readers).map(([key, read]) => [key, read(value[key])]));
  };

const each = (keys: readonly string[], reader: Reader) =>
  Object.fromEntries(keys.map((key) => [key, reader]));

const notification = record({
  ...each(['title', 'titleLocKey', 'body', 'bodyLocKey'], text),
  ...each(['titleLocArgs', 'bodyLocArgs'], texts),
  android: record({
    ...each(
      ['channelId', 'clickAction', 'color', 'imageUrl', 'link', 'smallIcon', 'sound', 'ticker', 'tag'],
      text,
    ),
    ...each(['count', 'priority', 'visibility'], integer),
  }),
  apple: record({
    ...each(['badge', 'subtitle', 'subtitleLocKey', 'imageUrl'], text),
    subtitleLocArgs: texts,
    sound: record({ critical: flag, name: text, volume: number }),
  }),
  web: record(each(['analyticsLabel', 'image', 'link'], text)),
});

const message = record({
  ...each(
    ['senderId', 'category', 'actionIdentifier', 'collapseKey', 'from', 'messageType', 'threadId'],
    text,
  ),
  ...each(['contentAvailable', 'mutableContent'], flag),
  data: map,
  // An identifier that came as a number is turned into text here, where `text` would reject it.
  messageId: (value) => (isAbsent(value) ? null : textForm(value)),
  notification,
  sentTime: instant,
  ttl: integer,
});

/** A message as the push service describes it. What matters to the shop comes as a `PushEnvelope` instead. */
export class RemoteMessage {
  readonly fields: JsonObject;

  private constructor(fields: JsonObject) {
    this.fields = fields;
  }

  /** Fails when a field has a wrong type. */
  static parse(source: JsonObject): RemoteMessage {
    const fields = message(source);
    // `message` gives null only for an absent source, so the check mainly narrows the wide return
    // type of a reader.
    return new RemoteMessage(isJsonObject(fields) ? fields : {});
  }
}
