import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';
import wasm from 'zxing-wasm/reader/zxing_reader.wasm?url';

/** What a scanner reads in a picture: it knows nothing of how the application draws its codes. */
export async function readQr(picture: Blob | ImageData): Promise<string[]> {
  prepareZXingModule({ overrides: { locateFile: () => wasm } });
  const codes = await readBarcodes(picture, { formats: ['QRCode'], tryHarder: true });
  return codes.map(({ text }) => text);
}
