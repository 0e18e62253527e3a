import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

export interface Shop {
  readonly port: number;
  close(): Promise<void> | void;
}

/** The sample shop stands alone; it is only started from here. */
export async function startShop(folder: string): Promise<Shop> {
  const file = join(import.meta.dirname, '..', 'sample-shop', 'server.ts');
  const { startSampleShop } = (await import(/* @vite-ignore */ pathToFileURL(file).href)) as {
    startSampleShop(options: { folder: string }): Promise<Shop>;
  };
  return startSampleShop({ folder });
}
