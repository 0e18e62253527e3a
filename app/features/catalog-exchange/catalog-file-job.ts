import { FormatError } from '../../base/errors.ts';
import { PortableCatalog } from '../../domain/portable-catalog.ts';
import { PortableProduct } from '../../domain/portable-product.ts';

/** A catalog as it comes out of a worker or goes into one: the same values without their classes. */
export type CatalogContent = Pick<PortableCatalog, 'revision' | 'rows'>;

export type CatalogFileJob = { readonly write: CatalogContent } | { readonly read: Uint8Array };

/** The bytes of a written file, or what was read; nothing for a file that is no catalog. */
export type CatalogFileResult = Uint8Array | CatalogContent | undefined;

export type CatalogFileAnswer = { readonly result: CatalogFileResult } | { readonly failure: string };

export function runCatalogFileJob(job: CatalogFileJob): CatalogFileResult {
  if ('read' in job) return readCatalogFile(job.read);
  const { revision, rows } = job.write;
  return new PortableCatalog(revision, rows.map(productOf)).encode();
}

export function readCatalogFile(bytes: Uint8Array): PortableCatalog | undefined {
  try {
    return PortableCatalog.decode(bytes);
  } catch (error) {
    if (error instanceof FormatError) return undefined;
    throw error;
  }
}

export function productOf({
  id,
  code,
  name,
}: Pick<PortableProduct, 'id' | 'code' | 'name'>): PortableProduct {
  return new PortableProduct(id, code, name);
}
