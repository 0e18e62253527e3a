import { errorMessage } from '../../../data/error-message.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import type { AddressDraftController } from '../address-draft-controller.ts';
import type { AddressDraftSave } from '../address-draft-save.ts';
import { addressInProfile } from '../address-drafts.ts';
import { AddressField } from '../address-field.ts';

/** Callbacks into the page while an address is saved. */
export interface AddressesPage {
  /** Checks the form as it is on the screen, and shows what is wrong. */
  validate(): boolean;
  /** Ends when the form shows what it has been given. */
  drawn(): Promise<void>;
  toast(message: string, kind: 'info' | 'success'): void;
  /** There is a message at the top. */
  showTop(): void;
}

interface SaveParts {
  readonly auth: AuthController;
  readonly draft: AddressDraftController;
  readonly page: AddressesPage;
  /** Points on the map can be set. */
  readonly locations: boolean;
  readonly isActive: () => boolean;
}

/** Error codes of a refusal: the account has stored nothing. */
const refusals: readonly unknown[] = [
  'unsupported_profile_field',
  'invalid_address',
  'invalid_country',
  'unsupported_address_field',
  'invalid_address_location',
];

/** One save of a section: validates it, journals it, sends it, and settles its outcome. */
export class SectionSave {
  private readonly _parts: SaveParts;
  /** Recorded, and sent or about to be. */
  private _sent: AddressDraftSave | undefined;
  /** The account has it. */
  private _isAccepted = false;

  constructor(parts: SaveParts) {
    this._parts = parts;
  }

  /** Sends what was changed of the fields that the account knows, or gives what the shopper must look at before. */
  async send(schema: unknown): Promise<string | undefined> {
    const { auth, draft, page, locations, isActive } = this._parts;
    const { section } = draft;
    if (draft.pending) return 'ابتدا نتیجه ذخیره قبلی را بررسی کنید.';
    if (draft.conflicts.size > 0) return 'نشانی حساب تغییر کرده است. موارد مشخص‌شده را بررسی کنید.';
    await page.drawn();
    if (!isActive() || !page.validate()) return undefined;
    if (!draft.dirty) {
      page.toast('نشانی به‌روز است.', 'info');
      return undefined;
    }
    const save = await draft.captureSave();
    if (!save || !isActive()) return undefined;
    this._sent = save;
    const { changes, location, locationChanged } = save;
    const known = AddressField.listOf(schema, {}).map(({ key }) => key);
    const isEditable = Object.keys(changes).every((key) => known.includes(key));
    if (!isEditable || (locationChanged && !locations)) {
      await draft.rejectSave(save).catch(() => undefined); // the draft tells
      return 'بخش‌های قابل ویرایش تغییر کرده‌اند. پیش‌نویس را بررسی کنید.';
    }
    await auth.saveProfile({
      ...(Object.keys(changes).length > 0 && { [section]: changes }),
      ...(locationChanged && { address_locations: { [section]: location?.toJson() ?? null } }),
    });
    if (!isActive()) return undefined;
    this._isAccepted = true;
    const { values, point } = addressInProfile(auth.profile, section);
    await draft.confirmSaved(save, values, point);
    if (isActive()) page.toast('نشانی ذخیره شد.', 'success');
    return undefined;
  }

  /** What the shopper is told when it has failed, be it before anything was sent. */
  async failed(error: unknown): Promise<string> {
    const { _sent: save } = this;
    const isRefused =
      error instanceof AuthFailure && [400, 422].includes(error.status) && refusals.includes(error.body.code);
    // Any other one stays open, and is settled by the next look at the account.
    if (save && isRefused) await this._parts.draft.rejectSave(save).catch(() => undefined);
    if (this._isAccepted) return 'نشانی در حساب ثبت شد، اما به‌روزرسانی پیش‌نویس کامل نشد.';
    return errorMessage(
      error,
      save
        ? 'نتیجه ذخیره مشخص نیست. پیش‌نویس محفوظ است؛ وضعیت را بررسی کنید.'
        : 'دریافت آخرین نشانی انجام نشد. پیش‌نویس شما محفوظ است.',
    );
  }
}
