import { createHash } from 'node:crypto';
import type { JsonObject } from '../../base/json.ts';
import { type Files, HostError, type HostValue, type Platform } from '../../platform/platform.ts';
import { AddressPhone } from '../addresses/address-phone.testing.ts';
import { RequestController } from './request-controller.ts';
import { RequestDraftStore } from './request-draft-store.ts';
import { createRequestFilePicker } from './request-file-picker.ts';
import { AuthRequestGateway } from './request-gateway.ts';

const support = '/phone/support';

/** A phone whose shopper asks for boards and parts. */
export class RequestPhone extends AddressPhone {
  /** Content by path. */
  readonly stored = new Map<string, Uint8Array>();
  /** What the shopper chooses next; null when she thinks better of it. */
  choice: { readonly name: string; readonly bytes: Uint8Array } | null = null;
  /** Waited for before each piece is read. */
  onRead: () => Promise<void> | void = () => undefined;
  private _copies = 0;

  static async open(account?: number): Promise<RequestPhone> {
    const phone = new RequestPhone(account);
    await phone.signIn();
    return phone;
  }

  get store(): RequestDraftStore {
    return new RequestDraftStore(this.secureStore);
  }

  form(formType = 'pcb', contactDefaults: JsonObject = {}): RequestController {
    return new RequestController({
      picker: createRequestFilePicker({ channels: this._channels, files: this._files }),
      formType,
      gateway: new AuthRequestGateway(this.auth),
      contactDefaults,
      store: this.store,
      clock: this.clock,
    });
  }

  /** A form in which only the file may be missing. */
  async openForm(formType = 'pcb'): Promise<RequestController> {
    const form = this.form(formType, { contact_name: 'سارا احمدی', mobile: '09120000001' });
    await form.initialize();
    return form;
  }

  async filledForm(formType = 'pcb'): Promise<RequestController> {
    const form = await this.openForm(formType);
    form.change('board_width', '۸۰');
    form.change('board_height', '50.5');
    form.change('consent', 'yes');
    return form;
  }

  async attach(form: RequestController, size: number, name = 'board.zip'): Promise<Uint8Array> {
    const bytes = Uint8Array.from({ length: size }, (_, index) => (index * 31 + size) % 251);
    this.choice = { name, bytes };
    await form.pickFile();
    return bytes;
  }

  /** The requests that the shop has of this shopper, each with the file that came along. */
  get made() {
    const { requests } = this.shop;
    return requests.all(this.account).map(({ upload, ...request }) => ({
      ...request,
      file: upload === undefined ? null : requests.file(upload),
    }));
  }

  private readonly _channels = {
    invoke: async (_channel: string, _method: string): Promise<HostValue> => {
      if (!this.choice) return null;
      const { name, bytes } = this.choice;
      const path = `${support}/request-attachments/${++this._copies}.bin`;
      this.stored.set(path, bytes);
      return { path, name };
    },
  } as Platform['channels'];

  private readonly _files = {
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
  } as unknown as Files;

  private _bytes(path: string): Uint8Array {
    const bytes = this.stored.get(path);
    if (!bytes) throw new HostError('not_found');
    return bytes;
  }
}
