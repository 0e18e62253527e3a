/*
 * Takes a worker index from pointer to disposal: it loads a small catalog, finds a product through
 * its model, and checks that calls fail once the worker has ended. A refused pointer must leave
 * questions without an answer.
 */
import { expect, test } from 'vitest';
import { SampleCatalog, sampleModel } from '../sample-catalog.testing.ts';
import type { PageQuestion } from './snapshot-index.ts';
import { WorkerIndex } from './worker-index.ts';

test('a worker checks the stored catalog and answers from it', async () => {
  const shop = new SampleCatalog(10).addModels(2, [sampleModel(2, 100)]);
  const snapshot = await shop.snapshot();
  const question: PageQuestion = {
    page: 1,
    search: 'model',
    orderBy: 'auto',
    order: 'desc',
    category: undefined,
    inStock: false,
    browsePhotos: false,
    features: [],
    minPrice: undefined,
    maxPrice: undefined,
  };

  const index = new WorkerIndex();
  expect(await index.begin(snapshot.pointer(1, ''))).toBe(true);
  expect(await index.add([...snapshot.pages.values()])).toBe(true);
  expect(await index.finish()).toBe(true);
  expect(JSON.parse((await index.page(question)) ?? '').items).toMatchObject([
    { id: 2, matched_variation_id: 100 },
  ]);
  expect(await index.models(3)).toBeUndefined();
  // Deliberately not awaited: the call is still open when `dispose` runs and must be rejected, not
  // left hanging. The call after it meets the remembered failure.
  const late = index.models(2);
  index.dispose();
  await expect(late).rejects.toThrow();
  await expect(index.models(2)).rejects.toThrow();

  const other = new WorkerIndex();
  expect(await other.begin('{}')).toBe(false);
  expect(await other.page(question)).toBeUndefined();
  other.dispose();
});
