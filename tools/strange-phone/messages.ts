/**
 * Turns messages into frames and back. Without bytes a frame is JSON text; with them it is a
 * four-byte length, a JSON list and the raw pieces. `encode` leaves null where a piece was and
 * notes its path and length, and `decode` follows these notes to put each piece back.
 */
type Path = (string | number)[];

/** A message as it travels: JSON, and where it holds bytes, these behind it. */
export function encode(message: object): string | Buffer {
  const pieces: [path: Path, bytes: Uint8Array][] = [];
  const plain = (value: unknown, path: Path): unknown => {
    if (typeof value !== 'object' || value === null) return value;
    if (value instanceof Uint8Array) {
      pieces.push([path, value]);
      return null;
    }
    if (Array.isArray(value)) return value.map((part, at) => plain(part, [...path, at]));
    return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, plain(part, [...path, key])]));
  };
  const text = plain(message, []);
  if (pieces.length === 0) return JSON.stringify(text);
  const places = pieces.map(([path, { length }]) => [path, length]);
  const json = Buffer.from(JSON.stringify([text, ...places]));
  const length = Buffer.alloc(4);
  length.writeUInt32BE(json.length);
  return Buffer.concat([length, json, ...pieces.map(([, bytes]) => bytes)]);
}

export function decode(frame: Buffer, hasBytes: boolean): unknown {
  if (!hasBytes) return JSON.parse(frame.toString());
  // With 20 bytes of JSON the first piece starts at 24. The pieces carry no marks between them, so
  // the order of the notes must stay that of the bytes.
  let at = 4 + frame.readUInt32BE(0);
  const [message, ...places] = JSON.parse(frame.subarray(4, at).toString());
  for (const [path, length] of places as [Path, number][]) {
    const owner = path.slice(0, -1).reduce((part, step) => part[step], message);
    owner[path.at(-1) ?? ''] = frame.subarray(at, at + length);
    at += length;
  }
  return message;
}
