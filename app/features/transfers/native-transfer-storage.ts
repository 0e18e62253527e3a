import { ArgumentError } from '../../base/errors.ts';
import { decodeUtf8, type JsonObject, objectList, parseJson } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { type Files, HostError } from '../../platform/platform.ts';

/** The folder of the downloads: a list of them, and a folder for each. */
export class NativeTransferStorage {
  private readonly _files: Files;
  private readonly _root: string;

  constructor(files: Files) {
    this._files = files;
    this._root = `${files.directories.support}/downloads`;
  }

  /** The stored list; empty when there is none or it can't be understood. */
  async readManifest(): Promise<readonly JsonObject[]> {
    try {
      return objectList(parseJson(decodeUtf8(await this._files.read(this._manifest)) ?? ''));
    } catch (error) {
      if (error instanceof HostError && error.code === 'not_found') return [];
      throw error;
    }
  }

  /** Replaces the list in one step. */
  writeManifest(list: readonly JsonObject[]): Promise<void> {
    return this._files.write(this._manifest, encodeUtf8(JSON.stringify(list)));
  }

  /** Where the bytes of an unfinished file are collected. */
  partialPath(id: string): string {
    return `${this._folder(id)}/download.part`;
  }

  async partialLength(id: string): Promise<number> {
    return (await this._files.length(this.partialPath(id))) ?? 0;
  }

  flushPartial(id: string): Promise<void> {
    return this._files.flush(this.partialPath(id));
  }

  removePartial(id: string): Promise<void> {
    return this._files.delete(this.partialPath(id));
  }

  /** Gives the finished file its name; returns its path. */
  async commit(id: string, filename: string): Promise<string> {
    const path = this.completedPath(id, filename);
    await this._files.flush(this.partialPath(id));
    await this._files.rename(this.partialPath(id), path);
    return path;
  }

  async completedExists(id: string, filename: string): Promise<boolean> {
    return (await this._files.length(this.completedPath(id, filename))) !== undefined;
  }

  completedPath(id: string, filename: string): string {
    if (/^\.{0,2}$|[/\\\x00-\x1f]/.test(filename)) throw new ArgumentError('Invalid download filename');
    return `${this._folder(id)}/${filename}`;
  }

  private get _manifest(): string {
    return `${this._root}/manifest.json`;
  }

  private _folder(id: string): string {
    if (!/^[a-zA-Z0-9_-]{1,80}$/.test(id)) throw new ArgumentError('Invalid download identity');
    return `${this._root}/${id}`;
  }
}
