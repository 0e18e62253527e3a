import type { SnapshotBuilder } from '../snapshot/snapshot-builder.ts';

/** One way of reading the whole catalog. It ends with what is to be stored, or throws a `RunEnd`. */
export interface CatalogReading {
  read(): Promise<SnapshotBuilder>;
  /** Writes down what was read, so that another reading can go on there. */
  keep(): Promise<void>;
  /** The next reading will find more than this one has, also if the catalog `hasChanged`. To be asked once everything is kept. */
  hasComeFurther(hasChanged: boolean): boolean;
}
