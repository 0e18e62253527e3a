export interface Figure {
  readonly name: string;
  /** A ratio against something measured in the same run, or a size or count that no machine changes. */
  readonly value: number;
  readonly goal: number;
}

/** A file in this folder exports one of these by default. */
export interface Benchmark {
  readonly name: string;
  run(): Promise<readonly Figure[]>;
}
