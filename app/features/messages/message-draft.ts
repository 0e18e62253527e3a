import { type JsonObject, type JsonValue, textForm } from '../../base/json.ts';
import type { MessageSchema } from './message-schema.ts';

/** Draft of a message, with its validation errors by field. */
export class MessageDraft {
  values: Readonly<JsonObject> = {};
  errors: Readonly<Record<string, string>> = {};
  /** Fields that hold what the schema has put there. */
  private readonly _untouched = new Set<string>();

  get subject(): string {
    return textForm(this.values.subject);
  }

  get body(): string {
    return textForm(this.values.body);
  }

  /** What the shopper has put there herself. */
  get typed(): JsonObject {
    return without(this.values, ...this._untouched);
  }

  edit(key: string, value: JsonValue): void {
    this.values = { ...this.values, [key]: value };
    this._untouched.delete(key);
    this.errors = without(this.errors, key);
  }

  /** What was typed meanwhile is newer. */
  restore(stored: JsonObject): void {
    this.values = { ...this.values, ...stored, ...this.typed };
    for (const key of Object.keys(stored)) this._untouched.delete(key);
  }

  putDefaults({ fields }: MessageSchema): void {
    const values = this.typed;
    this._untouched.clear();
    for (const { key, default: value } of fields) {
      if (value === undefined || values[key] !== undefined) continue;
      values[key] = value;
      this._untouched.add(key);
    }
    this.values = values;
  }

  clear(): void {
    this.values = {};
    this._untouched.clear();
  }

  refuse(errors: Readonly<Record<string, string>>): void {
    this.errors = { ...this.errors, ...errors };
  }

  /** Finds what the shopper has to mend before the message can go; true when there is nothing. */
  validate({ fields }: MessageSchema, isNew: boolean): boolean {
    const errors: Record<string, string> = {};
    if (this.body.trim() === '') errors.body = 'متن پیام را بنویسید.';
    if (isNew && this.subject.trim() === '') errors.subject = 'موضوع پیام را بنویسید.';
    for (const field of fields) {
      // Attachments have no field here, so nobody could mend them.
      const isAsked = isNew ? field.key !== 'attachments' : field.key === 'body';
      const error = isAsked ? field.validate(this.values[field.key]) : undefined;
      if (error !== undefined) errors[field.key] = error;
    }
    this.errors = errors;
    return Object.keys(errors).length === 0;
  }

  /** As it is sent: a reply is its text alone. */
  payload({ fields }: MessageSchema, isNew: boolean): JsonObject {
    const payload: JsonObject = { body: this.body.trim(), attachments: [] };
    if (!isNew) return payload;
    payload.subject = this.subject.trim();
    for (const { key } of fields) {
      const value = this.values[key];
      if (!Object.hasOwn(payload, key) && value !== undefined) payload[key] = value;
    }
    return payload;
  }
}

function without<T>(members: Readonly<Record<string, T>>, ...keys: readonly string[]): Record<string, T> {
  return Object.fromEntries(Object.entries(members).filter(([key]) => !keys.includes(key)));
}
