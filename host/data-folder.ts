import { lstatSync, readdirSync, realpathSync, rmSync, statSync } from 'node:fs';
import { dirname, join, resolve, sep } from 'node:path';
import { HostError } from '../app/platform/platform.ts';
import { privateFolder } from './private-files.ts';

/** Everything that the host keeps, under one folder; what of it the page may touch, and where. */
export class DataFolder {
  readonly path: string;
  readonly support: string;
  readonly cache: string;
  readonly temporary: string;
  /** Packages of the application itself. */
  readonly updates: string;
  readonly databases: string;
  /** Pictures and other files that the shopper saved for herself. */
  readonly pictures: string;
  /** Half-written files, moved to their place when whole. */
  readonly unfinished: string;

  constructor(path: string) {
    this.path = realpathSync(privateFolder(path));
    this.support = this._folder('support');
    this.cache = this._folder('cache');
    this.temporary = this._folder('temporary');
    this.updates = this._folder('updates');
    this.databases = this._folder('databases');
    this.pictures = this._folder('Pictures');
    this.unfinished = this._folder('unfinished');
    this._clearUnfinished();
  }

  /** The path when it lies in one of the page's own folders, links followed; anything else is refused. */
  open(path: string): string {
    const plain = resolve(path);
    const root = [this.support, this.cache, this.temporary, this.updates].find(
      (folder) => plain === folder || plain.startsWith(folder + sep),
    );
    // An untidy path is refused rather than tidied: the page has no reason to write one.
    if (!root || plain !== path || path.includes('\0')) throw refused(path);
    for (let part = plain; part !== root; part = dirname(part)) {
      if (lstatSync(part, { throwIfNoEntry: false })?.isSymbolicLink()) throw refused(path);
    }
    return plain;
  }

  /** What a killed host left half-written; younger files may belong to another one. */
  private _clearUnfinished(): void {
    for (const name of readdirSync(this.unfinished)) {
      const file = join(this.unfinished, name);
      const age = Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
      if (age > 3_600_000) rmSync(file, { force: true });
    }
  }

  private _folder(name: string): string {
    return privateFolder(join(this.path, name));
  }
}

function refused(path: string): HostError {
  return new HostError('refused', `Outside the application's folders: ${path}`);
}
