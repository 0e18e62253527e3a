import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

let isPrepared = false;

/** The texts of the QR codes in a picture, as a phone's camera software finds them. */
export async function readCodes(picture: Uint8Array): Promise<string[]> {
  if (!isPrepared) {
    const program = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'));
    prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(program)).buffer } });
    isPrepared = true;
  }
  const codes = await readBarcodes(picture, { formats: ['QRCode'], tryHarder: true });
  return codes.filter(({ isValid }) => isValid).map(({ text }) => text);
}
