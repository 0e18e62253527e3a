import { expect, test } from 'vitest';
import { decodeAccountEventFrame } from './account-event-frame.ts';

const event = 'event: account.events\nid: 7\ndata: {"cursor":7}\n\n';

test.each([
  ['as it comes', event],
  ['with the line ends of Windows', event.replaceAll('\n', '\r\n')],
  ['after a comment', `: hello\n\n${event}`],
  ['over two lines of data', 'event:account.events\nid:7\ndata:{"cursor":\ndata:7}\n\n \n'],
  ['with fields that are not known', `retry: 5\nnonsense\n${event}`],
])('the event is read %s', (_, text) => {
  expect(decodeAccountEventFrame(text)).toEqual({ cursor: 7 });
});

test.each([
  ['Truncated account event stream', event.slice(0, -1)],
  ['Truncated account event stream', `${event}event: x`],
  ['Unexpected account event stream', event + event],
  ['Unexpected account event stream', event.replace('account.events', 'other')],
  ['Unexpected account event stream', 'event: account.events\nid: 7\n\n'],
  ['Account stream cursor mismatch', event.replace('id: 7', 'id: 8')],
  ['Account stream cursor mismatch', event.replace(':7}', ':"7"}')],
  ['Missing account event', ': only a comment\n\n'],
])('"%s": %j', (message, text) => {
  expect(() => decodeAccountEventFrame(text)).toThrow(message);
});
