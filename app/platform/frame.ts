import type { Frame } from './wire.ts';

type Path = (string | number)[];
interface Piece {
  readonly path: Path;
  readonly bytes: Uint8Array;
}

const encoder = new TextEncoder();
const decoder = new TextDecoder();

/**
 * A message without bytes is its JSON text. One with bytes is: the length of the JSON part in four
 * bytes (big-endian), the JSON of [message, [path, length]…], then the bytes, one piece after another.
 */
export function encodeFrame(message: object): Frame {
  const pieces: Piece[] = [];
  const plain = withoutBytes(message, [], pieces);
  if (pieces.length === 0) return JSON.stringify(plain);
  const places = pieces.map((piece) => [piece.path, piece.bytes.byteLength]);
  const json = encoder.encode(JSON.stringify([plain, ...places]));
  const total = pieces.reduce((sum, piece) => sum + piece.bytes.byteLength, 4 + json.byteLength);
  const frame = new Uint8Array(total);
  new DataView(frame.buffer).setUint32(0, json.byteLength);
  frame.set(json, 4);
  let at = 4 + json.byteLength;
  for (const { bytes } of pieces) {
    frame.set(bytes, at);
    at += bytes.byteLength;
  }
  return frame;
}

export function decodeFrame(frame: Frame): unknown {
  if (typeof frame === 'string') return JSON.parse(frame);
  const view = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
  let at = 4 + view.getUint32(0);
  const [message, ...places] = JSON.parse(decoder.decode(frame.subarray(4, at))) as [
    unknown,
    ...[Path, number][],
  ];
  for (const [path, length] of places) {
    const bytes = new Uint8Array(frame.buffer, frame.byteOffset + at, length);
    at += length;
    const name = path.pop();
    let owner = message as Record<string | number, unknown>;
    for (const step of path) owner = owner[step] as typeof owner;
    if (name !== undefined) owner[name] = bytes;
  }
  return message;
}

/** The value itself when it holds no bytes, else a copy with null in their places. */
function withoutBytes(value: unknown, path: Path, pieces: Piece[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Uint8Array) {
    pieces.push({ path: [...path], bytes: value });
    return null;
  }
  const known = pieces.length;
  if (Array.isArray(value)) {
    const copy = value.map((item, index) => at(item, index));
    return pieces.length === known ? value : copy;
  }
  const copy: [string, unknown][] = [];
  for (const [key, item] of Object.entries(value)) copy.push([key, at(item, key)]);
  return pieces.length === known ? value : Object.fromEntries(copy);

  function at(item: unknown, step: string | number): unknown {
    if (typeof item !== 'object' || item === null) return item;
    path.push(step);
    const plain = withoutBytes(item, path, pieces);
    path.pop();
    return plain;
  }
}
