import { decodeBase64Url, encodeBase64Url } from './base64.ts';
import { decodeUtf8, type JsonValue, parseJson } from './json.ts';
import { nextTask } from './next-task.ts';
import { encodeUtf8 } from './utf8.ts';

/** So many characters are worth packing, and are packed in one task. */
const pieceLength = 8000;

export type PackJson = (values: Iterable<JsonValue>) => Promise<string>;

/** Compresses many JSON values into one text. A few stay as they are, one in each line. */
export async function packJson(values: Iterable<JsonValue>): Promise<string> {
  const pieces = piecesOf(values);
  const { value: first = '' } = pieces.next();
  if (first.length < pieceLength) return first;
  const { writable, readable } = new CompressionStream('deflate');
  const packed = new Response(readable).arrayBuffer();
  const writer = writable.getWriter();
  await writer.write(encodeUtf8(first));
  for (const piece of pieces) {
    await nextTask(); // a long list holds nobody up
    await writer.write(encodeUtf8(piece));
  }
  await writer.close();
  return encodeBase64Url(new Uint8Array(await packed));
}

/** Values are asked for as they are packed. */
function* piecesOf(values: Iterable<JsonValue>): Generator<string, undefined> {
  let piece = '';
  for (const value of values) {
    piece += `${JSON.stringify(value)}\n`;
    if (piece.length < pieceLength) continue;
    yield piece;
    piece = '';
  }
  yield piece;
}

/** Reads what `packJson` gave, and leaves out what can't be read. */
export async function unpackJson(text: string): Promise<readonly JsonValue[]> {
  const packed = decodeBase64Url(text); // no line of JSON is such a text
  const lines = packed ? await unpackText(packed) : text;
  return (lines?.split('\n') ?? []).map(parseJson).filter((value) => value !== undefined);
}

async function unpackText(packed: Uint8Array<ArrayBuffer>): Promise<string | undefined> {
  const stream = new Blob([packed]).stream().pipeThrough(new DecompressionStream('deflate'));
  try {
    return decodeUtf8(new Uint8Array(await new Response(stream).arrayBuffer()));
  } catch {
    return undefined; // broken bytes: callers decide what that means, as with JSON
  }
}
