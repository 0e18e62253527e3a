/*
 * Holds the texts of the profile form with the saving flag and the last error. The constructor
 * copies the texts from the auth controller's profile; after that only edit changes them, and save
 * sends them through the controller.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { textForm } from '../../../base/json.ts';
import { errorMessage } from '../../../data/error-message.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** The names of an account, as they stand on the page that changes them. */
export const profileFields = [
  { key: 'first_name', label: 'نام', autofill: 'given-name' },
  { key: 'last_name', label: 'نام خانوادگی', autofill: 'family-name' },
  { key: 'display_name', label: 'نام نمایشی', autofill: 'nickname' },
] as const;

/**
 * Derived from the list, so a field added there does not compile until the constructor fills it
 * too.
 */
type ProfileKey = (typeof profileFields)[number]['key'];

/** Form state of the shopper's names. What happens to the profile meanwhile never touches what was typed. */
export class ProfileState extends ChangeNotifier {
  private readonly _auth: AuthController;
  private _fields: Readonly<Record<ProfileKey, string>>;
  private _saving = false;
  private _error: string | undefined;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
    const { first_name, last_name, display_name } = auth.profile;
    this._fields = {
      first_name: textForm(first_name),
      last_name: textForm(last_name),
      display_name: textForm(display_name),
    };
  }

  get fields(): Readonly<Record<ProfileKey, string>> {
    return this._fields;
  }

  get saving(): boolean {
    return this._saving;
  }

  get error(): string | undefined {
    return this._error;
  }

  edit(key: ProfileKey, text: string): void {
    // A new object for each edit, so that a comparison by reference sees the change.
    this._fields = { ...this._fields, [key]: text };
    this.notifyListeners();
  }

  /** True when the shop has taken the names. */
  async save(): Promise<boolean> {
    // A second press during a save sends nothing and leaves the running one alone.
    if (this._saving) return false;
    this._saving = true;
    this._error = undefined;
    this.notifyListeners();
    // Trims only what is sent; the fields keep the typed blanks. An emptied name goes out as an
    // empty string.
    const names = Object.entries(this._fields).map(([key, text]) => [key, text.trim()]);
    try {
      await this._auth.saveProfile(Object.fromEntries(names));
      return true;
    } catch (error) {
      this._error = errorMessage(error, 'ذخیره مشخصات انجام نشد.');
      return false;
    } finally {
      this._saving = false;
      this.notifyListeners();
    }
  }
}
