import { utf8Length } from '../../../base/utf8.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import { maxSnapshotBytes } from '../../catalog-storage.ts';
import { RunEnd } from '../run-end.ts';
import { categoryFingerprint, type ReplicaPage, SnapshotBuilder } from '../snapshot/snapshot-builder.ts';
import type { CatalogReading } from './catalog-reading.ts';
import { fewPages, type KeptPages, type OneStateBeginning } from './kept-pages.ts';
import type { Chapter, ChapterQueue, PageSource } from './page-source.ts';

/** So many pages from all over a large catalog tell how long the others are. */
const probes = 7;

/** Reads the catalog at one revision. A change of the shop's ends it. */
export class OneStateReading implements CatalogReading {
  private readonly _source: PageSource;
  private readonly _first: ReplicaPage;
  private readonly _phone: KeptPages;
  private readonly _beginning: OneStateBeginning;
  private readonly _snapshot: SnapshotBuilder;
  private _kept: number;

  constructor(source: PageSource, first: ReplicaPage, phone: KeptPages, beginning: OneStateBeginning) {
    this._source = source;
    this._first = first;
    this._phone = phone;
    this._beginning = beginning;
    this._snapshot = new SnapshotBuilder(first);
    this._kept = beginning.found;
  }

  async read(): Promise<SnapshotBuilder> {
    const snapshot = this._snapshot;
    const last = Math.max(1, Math.ceil(this._first.total / productsPerPage));
    const queue = this._source.queue(last, (number) => this._readChapter(number));
    try {
      if (this._beginning.found === 0) await this._mustFit(queue, last);
      for await (const { page, models } of queue.from(1)) {
        await snapshot.add(page, async ({ id }) => models.get(id) ?? {});
      }
      snapshot.checkWhole();
      return snapshot;
    } catch (error) {
      if (snapshot.isFull) await this._phone.refuse();
      throw error;
    }
  }

  /** The catalog must not have moved while it was read. */
  async confirm(): Promise<void> {
    const first = this._first;
    const again = await this._source.readFirstAgain();
    const isSame =
      !again.cached &&
      again.revision === first.revision &&
      again.total === first.total &&
      again.hasMore === first.hasMore &&
      again.products.length === first.products.length &&
      again.products.every((product, at) => product.id === first.products[at]?.id);
    if (!isSame) this._source.giveUpMoved();
    const fingerprint = categoryFingerprint(first, first.revision);
    if (fingerprint === undefined || fingerprint !== categoryFingerprint(again, first.revision)) {
      this._snapshot.distrustTaxonomy();
    }
  }

  async keep(): Promise<void> {
    const { pages } = this._snapshot;
    const news = [...pages.values()].slice(this._kept);
    // Without any page the note tells that pages were read in vain.
    if (this._kept > 0 && news.length === 0) return;
    this._kept = pages.size;
    const { since, wasOvertaken: overtaken } = this._beginning;
    await this._phone.add(news, { pages: pages.size, last: pages.size, since, overtaken, mixed: false });
  }

  hasComeFurther(hasChanged: boolean): boolean {
    const isOfUse = !hasChanged || this._beginning.wasOvertaken || this._kept > fewPages;
    return isOfUse && this._snapshot.pages.size > this._beginning.found;
  }

  private async _readChapter(number: number): Promise<Chapter> {
    const first = this._first;
    const kept = number <= this._beginning.found ? await this._phone.read(number, first.revision) : undefined;
    if (!kept) return this._source.readChapter(number, first);
    return number === 1 ? { ...kept, page: first } : kept;
  }

  /** Gives up a catalog that is far too large before all of it was read. */
  private async _mustFit(queue: ChapterQueue, last: number): Promise<void> {
    if (sizeOf({ page: this._first, models: new Map() }) * last <= maxSnapshotBytes) return;
    const sizes: number[] = [];
    for (let probe = 1; probe <= probes; probe++)
      sizes.push(sizeOf(await queue.ask(Math.round((last * probe) / (probes + 1)))));
    // The usual length, not the average: a few products with hundreds of models must not speak for all.
    const usual = sizes.toSorted((a, b) => a - b)[(probes - 1) / 2] ?? 0;
    if (usual * last <= maxSnapshotBytes) return;
    await this._phone.refuse();
    throw new RunEnd('capacityExceeded');
  }
}

/** About what a page takes when it is stored. */
function sizeOf({ page, models }: Chapter): number {
  return utf8Length(JSON.stringify([page.products.map(({ json }) => json), ...models.values()]));
}
