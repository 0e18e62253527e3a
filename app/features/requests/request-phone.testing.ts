/*
 * Lets tests go through a request as a shopper would, from sign-in to what the shop then holds. A
 * signed-in phone opens a form with contact details, fills in measures and consent, and attaches a
 * file; the outcome is read from the shop's side. Each form gets a controller of its own over the
 * phone's store, clock and sign-in.
 */
import type { JsonObject } from '../../base/json.ts';
import { AddressPhone } from '../addresses/address-phone.testing.ts';
import { ChosenFiles } from './chosen-files.testing.ts';
import { RequestController } from './request-controller.ts';
import { RequestDraftStore } from './request-draft-store.ts';
import { createRequestFilePicker } from './request-file-picker.ts';
import { AuthRequestGateway } from './request-gateway.ts';

/** A phone whose shopper asks for boards and parts. */
export class RequestPhone extends AddressPhone {
  readonly files = new ChosenFiles();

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
      picker: createRequestFilePicker(this.files.platform),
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
    // One measure in Persian digits and one in Latin, so both ways of writing pass through the
    // form.
    form.change('board_width', '۸۰');
    form.change('board_height', '50.5');
    form.change('consent', 'yes');
    return form;
  }

  async attach(form: RequestController, size: number, name = 'board.zip'): Promise<Uint8Array> {
    // Bytes depend on place and size: a file of 10 begins 10, 41, 72. The pattern repeats after
    // 251 bytes, so swapped pieces seldom look alike.
    const bytes = Uint8Array.from({ length: size }, (_, index) => (index * 31 + size) % 251);
    this.files.choice = { name, bytes };
    await form.pickFile();
    return bytes;
  }

  /** The requests that the shop has of this shopper, each with the file that came along. */
  get made() {
    const { requests } = this.shop;
    // The upload reference gives way to the file behind it, null when none came along.
    return requests.all(this.account).map(({ upload, ...request }) => ({
      ...request,
      file: upload === undefined ? null : requests.file(upload),
    }));
  }
}
