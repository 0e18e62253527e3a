import type { JsonObject } from '../../base/json.ts';

/** Computes size and digest of a file. */
export interface InspectJob {
  readonly operation: 'inspect';
  readonly path: string;
}

/** Makes a package out of an older one and a patch. */
export interface ApplyJob {
  readonly operation: 'apply';
  readonly basePath: string;
  readonly patchPath: string;
  readonly outputPath: string;
  readonly package: string;
  readonly fromVersionCode: number;
  readonly toVersionCode: number;
  readonly baseSha256: string;
  readonly targetSha256: string;
  readonly targetBytes: number;
  readonly patchBytes: number;
  readonly patchSha256: string;
}

export type DeltaJob = InspectJob | ApplyJob;

/** What a worker may do with the phone's files. */
export interface DeltaFiles {
  length(path: string): Promise<number | undefined>;
  read(path: string, offset: number, count: number): Promise<Uint8Array>;
  write(path: string, bytes: Uint8Array): Promise<void>;
  append(path: string, bytes: Uint8Array): Promise<void>;
  flush(path: string): Promise<void>;
  delete(path: string): Promise<void>;
  sha256(path: string, stopped?: AbortSignal): Promise<string>;
}

/** From the worker; the first one says that it can be stopped. */
export type WorkerMessage =
  | { readonly control: true }
  | { readonly progress: number }
  | { readonly result: JsonObject }
  | { readonly error: 'invalid_patch' }
  | { readonly call: number; readonly name: keyof DeltaFiles; readonly arguments: readonly unknown[] };

/** To the worker: what came of a call, or nothing at all, which stops it. */
export type WorkerOrder = null | {
  readonly answer: number;
  readonly value?: unknown;
  readonly failed?: true;
};
