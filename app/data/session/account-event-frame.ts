import { FormatError } from '../../base/errors.ts';
import { isInteger, type JsonObject, objectMap } from '../../base/json.ts';

interface Block {
  readonly event: string | undefined;
  readonly id: string | undefined;
  readonly data: readonly string[];
}

/** Reads the one event that an answer of the account's event stream must hold; fails for anything less or more. */
export function decodeAccountEventFrame(text: string): JsonObject {
  const pieces = text.replaceAll('\r\n', '\n').split('\n\n');
  if (pieces.length < 2 || pieces.pop()?.trim()) throw new FormatError('Truncated account event stream');
  let content: JsonObject | undefined;
  for (const piece of pieces) {
    const lines = piece.split('\n').filter((line) => line !== '' && !line.startsWith(':'));
    if (lines.length === 0) continue;
    const block = readBlock(lines);
    if (content || block.event !== 'account.events' || block.data.length === 0) {
      throw new FormatError('Unexpected account event stream');
    }
    content = objectMap(JSON.parse(block.data.join('\n')));
    const { cursor } = content;
    if (!isInteger(cursor) || block.id !== String(cursor)) {
      throw new FormatError('Account stream cursor mismatch');
    }
  }
  if (!content) throw new FormatError('Missing account event');
  return content;
}

function readBlock(lines: readonly string[]): Block {
  const data: string[] = [];
  let event: string | undefined;
  let id: string | undefined;
  for (const line of lines) {
    const colon = line.indexOf(':');
    if (colon < 0) continue;
    const value = line.slice(colon + 1).replace(/^ /, '');
    const field = line.slice(0, colon);
    if (field === 'event') event = value;
    else if (field === 'id') id = value;
    else if (field === 'data') data.push(value);
  }
  return { event, id, data };
}
