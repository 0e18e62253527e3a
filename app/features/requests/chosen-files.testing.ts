import { createHash } from 'node:crypto';
import { type Files, HostError, type HostValue, type Platform } from '../../platform/platform.ts';

const support = '/phone/support';

/** The files that a shopper chooses, and the copies that the phone keeps of them. */
export class ChosenFiles {
  /** Content by path. */
  readonly stored = new Map<string, Uint8Array>();
  /** What the shopper chooses next; null when she thinks better of it. */
  choice: { readonly name: string; readonly bytes: Uint8Array } | null = null;
  /** Waited for before each piece is read. */
  onRead: () => Promise<void> | void = () => undefined;
  private _copies = 0;

  readonly platform: Pick<Platform, 'channels' | 'files'> = {
    channels: {
      invoke: async (_channel: string, _method: string): Promise<HostValue> => {
        if (!this.choice) return null;
        const { name, bytes } = this.choice;
        const path = `${support}/request-attachments/${++this._copies}.bin`;
        this.stored.set(path, bytes);
        return { path, name };
      },
    } as Platform['channels'],
    files: {
      directories: { support, cache: '/phone/cache', temporary: '/phone/temporary' },
      list: async (folder: string) =>
        [...this.stored]
          .filter(([path]) => path.startsWith(`${folder}/`))
          .map(([path, { length: bytes }]) => ({
            name: path.slice(folder.length + 1),
            kind: 'file',
            bytes,
            modifiedAt: 0,
          })),
      read: async (path: string, offset = 0, count = 0) => {
        await this.onRead();
        return this._bytes(path).slice(offset, offset + count);
      },
      delete: async (path: string) => void this.stored.delete(path),
      sha256: async (path: string) => createHash('sha256').update(this._bytes(path)).digest('hex'),
    } as unknown as Files,
  };

  private _bytes(path: string): Uint8Array {
    const bytes = this.stored.get(path);
    if (!bytes) throw new HostError('not_found');
    return bytes;
  }
}
