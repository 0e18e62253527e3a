import { FormatError } from '../../base/errors.ts';
import type { PictureSource } from './decoded-picture.ts';

/** What newer browsers can do by themselves. */
interface Base64Bytes extends Uint8Array {
  toBase64?(): string;
}

/** In bytes. */
const largestWritten = 48_000;

/**
 * A picture that is as the shop sent it, in an element that can be shown wherever it is wanted. That costs the page
 * next to nothing: the browser decodes and shrinks it elsewhere, while it draws.
 */
export class OpenedPicture implements PictureSource {
  readonly image: HTMLImageElement;
  readonly width: number;
  readonly height: number;

  constructor(image: HTMLImageElement) {
    this.image = image;
    this.width = image.naturalWidth;
    this.height = image.naturalHeight;
  }

  /** What is on the screen stays there. */
  close(): void {
    URL.revokeObjectURL(this.image.src);
  }
}

/** Fails for bytes that are no picture, or only the beginning of one. */
export async function openPicture(bytes: Uint8Array): Promise<OpenedPicture> {
  if (isCutShort(bytes)) throw new FormatError('The picture has no end');
  const image = new Image();
  image.alt = '';
  image.decoding = 'sync';
  return new Promise((resolve, reject) => {
    image.onload = () => resolve(new OpenedPicture(image));
    image.onerror = () => {
      URL.revokeObjectURL(image.src);
      reject(new FormatError('Not a picture'));
    };
    image.src = addressOf(bytes);
  });
}

/** A small file is its own address: to have the browser keep it takes the page longer than to write it down. */
function addressOf(bytes: Uint8Array): string {
  if (bytes.length > largestWritten) return URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>]));
  const text = (bytes as Base64Bytes).toBase64?.() ?? btoa(String.fromCharCode(...bytes));
  // The browser looks into the file for what kind of picture it is.
  return `data:image/webp;base64,${text}`;
}

/** The browser takes the beginning of a picture for a whole one. */
function isCutShort(bytes: Uint8Array): boolean {
  const begins = (text: string, at = 0) =>
    [...text].every((letter, place) => bytes[at + place] === letter.charCodeAt(0));
  if (begins('RIFF') && begins('WEBP', 8)) {
    return bytes.length < 8 + new DataView(bytes.buffer, bytes.byteOffset).getUint32(4, true);
  }
  // Some servers send a line break or the like behind the end.
  if (begins('\x89PNG')) return !String.fromCharCode(...bytes.subarray(-512)).includes('IEND');
  // The marks of a JPEG's last scan and of its end never stand within its data.
  if (begins('\xff\xd8')) return lastMark(bytes, 0xd9) < lastMark(bytes, 0xda);
  return false;
}

function lastMark(bytes: Uint8Array, mark: number): number {
  let at = bytes.lastIndexOf(mark);
  while (at > 0 && bytes[at - 1] !== 0xff) at = bytes.lastIndexOf(mark, at - 1);
  return at;
}
