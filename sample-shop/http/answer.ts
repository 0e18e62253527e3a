import type { ServerResponse } from 'node:http';
import type { JsonObject, JsonValue } from '../../app/base/json.ts';

/** What a route gives back. */
export interface Answer {
  readonly status: number;
  /** A reason phrase of its own; otherwise the status' usual one. */
  readonly reason?: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array;
  /** Writes an endless body (an event stream) after the head; ends when the connection does. */
  readonly stream?: (response: ServerResponse) => void;
  /** The connection breaks after so many bytes of the body. */
  readonly cutAfter?: number;
}

const nothing = new Uint8Array();

export function emptyAnswer(status: number, headers: Record<string, string> = {}): Answer {
  return { status, headers, body: nothing };
}

export function jsonAnswer(value: JsonValue, status = 200, headers: Record<string, string> = {}): Answer {
  return {
    status,
    headers: { 'content-type': 'application/json; charset=utf-8', ...headers },
    body: Buffer.from(JSON.stringify(value)),
  };
}

/** A refusal in the form that clients read: a machine code, and a sentence for the shopper. */
export function refusal(status: number, code: string, message = messages[status] ?? messages[500]): Answer {
  return jsonAnswer({ code, message: message ?? '' } satisfies JsonObject, status);
}

export function htmlAnswer(html: string, status = 200): Answer {
  return { status, headers: { 'content-type': 'text/html; charset=utf-8' }, body: Buffer.from(html) };
}

const messages: Readonly<Record<number, string>> = {
  400: 'درخواست درست نیست.',
  401: 'برای این کار دوباره وارد شوید.',
  403: 'اجازهٔ این کار را ندارید.',
  404: 'چیزی با این نشانی پیدا نشد.',
  409: 'اطلاعات تغییر کرده است. دوباره تلاش کنید.',
  413: 'حجم درخواست بیش از اندازه است.',
  422: 'بخشی از اطلاعات پذیرفته نشد.',
  429: 'تعداد درخواست‌ها زیاد است. کمی بعد دوباره تلاش کنید.',
  500: 'فروشگاه اکنون نمی‌تواند پاسخ دهد. کمی بعد دوباره تلاش کنید.',
  503: 'فروشگاه اکنون نمی‌تواند پاسخ دهد. کمی بعد دوباره تلاش کنید.',
};
