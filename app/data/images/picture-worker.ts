/*
 * Shrinks each picture it is sent and answers under the same id; the bitmap is transferred, which
 * moves it without copying.
 */
import type { DecodeAnswer, DecodeRequest } from './picture-decoder.ts';
import { shrinkPicture } from './shrink-picture.ts';

self.onmessage = async ({ data }: MessageEvent<DecodeRequest>) => {
  const picture = await shrinkPicture(data.bytes, data.width).catch(() => undefined); // whoever asked hears that it is no picture
  const answer: DecodeAnswer = { id: data.id, picture };
  self.postMessage(answer, { transfer: picture ? [picture] : [] });
};
