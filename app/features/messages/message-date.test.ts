import { expect, test } from 'vitest';
import { messageDate } from './message-date.ts';
import { SupportMessage } from './support-message.ts';
import { Ticket } from './ticket.ts';

test.each([
  ['2026-03-09T10:00:00', '۱۸ اسفند ۱۴۰۴'],
  ['soon', ''],
  [1767312000, ''], // read as a text it would be a day in the year 176731
  [null, ''],
])('messages and conversations of %j bear the day «%s»', (date, day) => {
  expect(messageDate(new SupportMessage({ created_at: date }).createdAt)).toBe(day);
  expect(messageDate(new Ticket({ updated_at: date }).updatedAt)).toBe(day);
});
