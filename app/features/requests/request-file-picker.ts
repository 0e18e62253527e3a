import { FormatError } from '../../base/errors.ts';
import { objectMap, textForm } from '../../base/json.ts';
import { type FileEntry, type Files, HostError, type Platform } from '../../platform/platform.ts';
import { RequestAttachment } from './request-attachment.ts';

/** Lets the shopper choose a file, and works from then on with the application's private copy of it. */
export class NativeRequestFilePicker {
  private readonly _channels: Platform['channels'];
  private readonly _files: Files;
  private readonly _folder: string;

  constructor({ channels, files }: Pick<Platform, 'channels' | 'files'>) {
    this._channels = channels;
    this._files = files;
    this._folder = `${files.directories.support}/request-attachments`;
  }

  /** Nothing when the shopper has thought better of it. */
  async pick(extensions: readonly string[], maxBytes: number): Promise<RequestAttachment | undefined> {
    const answer = await this._channels.invoke('ir.zelvora.app/files', 'pickRequestFile', {
      extensions,
      maxBytes,
    });
    if (answer === null) return undefined;
    const chosen = objectMap(answer);
    const path = textForm(chosen.path);
    const { bytes: size } = await this._find(path);
    const name = textForm(chosen.name, 'attachment');
    const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
    if (size < 1 || size > maxBytes || !extensions.includes(extension)) {
      await this._files.delete(path);
      throw new FormatError('File type or size is not allowed');
    }
    return new RequestAttachment({ path, name, size, sha256: await this._files.sha256(path) });
  }

  async readChunk({ path, size }: RequestAttachment, offset: number, length: number): Promise<Uint8Array> {
    if (offset < 0 || length < 1 || offset + length > size) throw new RangeError('Invalid upload range');
    if ((await this._find(path)).bytes !== size) throw new HostError('failed', 'Attachment changed');
    const bytes = await this._files.read(path, offset, length);
    if (bytes.length !== length) throw new HostError('failed', 'Incomplete attachment');
    return bytes;
  }

  /** Whether the copy is still there, with the size that it had. */
  async exists({ path, size }: RequestAttachment): Promise<boolean> {
    try {
      return (await this._find(path)).bytes === size;
    } catch {
      return false; // whatever stands in the way, the file can't be sent
    }
  }

  async remove({ path }: RequestAttachment): Promise<void> {
    try {
      await this._find(path);
      await this._files.delete(path);
    } catch (error) {
      if (!(error instanceof HostError)) throw error; // gone already, or no file of ours
    }
  }

  /** Goes down from the private folder step by step, so that neither ".." nor a link leads out of it. */
  private async _find(path: string): Promise<FileEntry> {
    const escaped = new HostError('refused', 'Attachment escaped its private directory');
    if (!path.startsWith(`${this._folder}/`)) throw escaped;
    const steps = path.slice(this._folder.length + 1).split('/');
    let folder = this._folder;
    for (const [index, step] of steps.entries()) {
      const entry = (await this._files.list(folder)).find(({ name }) => name === step);
      if (!entry) throw ['', '.', '..'].includes(step) ? escaped : new HostError('not_found');
      if (entry.kind === 'other') throw escaped;
      if (index === steps.length - 1 && entry.kind === 'file') return entry;
      folder += `/${step}`;
    }
    throw new HostError('not_found');
  }
}

export function createRequestFilePicker(
  platform: Pick<Platform, 'channels' | 'files'>,
): NativeRequestFilePicker {
  return new NativeRequestFilePicker(platform);
}
