import type { DecodeAnswer, DecodeRequest } from './picture-decoder.ts';

self.onmessage = async ({ data }: MessageEvent<DecodeRequest>) => {
  const picture = await decode(data).catch(() => undefined); // whoever asked hears that it is no picture
  const answer: DecodeAnswer = { id: data.id, picture };
  self.postMessage(answer, { transfer: picture ? [picture] : [] });
};

async function decode({ bytes, width }: DecodeRequest): Promise<ImageBitmap> {
  const whole = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]));
  if (width === undefined || whole.width <= width) return whole;
  const smaller = await createImageBitmap(whole, { resizeWidth: width, resizeQuality: 'medium' });
  whole.close();
  return smaller;
}
