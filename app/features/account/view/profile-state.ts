import type { AppState } from '../../../app-state/app-state.ts';
import type { Recovery } from '../../../app-state/events/recovery.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { sameJson } from '../../../base/same-json.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { toldMessage } from '../../../data/told-message.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** The names of an account, as they stand on the page that changes them. */
export const profileFields = [
  { key: 'first_name', label: 'نام', autofill: 'given-name' },
  { key: 'last_name', label: 'نام خانوادگی', autofill: 'family-name' },
  { key: 'display_name', label: 'نام نمایشی', autofill: 'nickname' },
] as const;

type ProfileKey = (typeof profileFields)[number]['key'];

/** The shopper's names while they are changed. What happens to the profile meanwhile never touches what was typed. */
export class ProfileState extends ChangeNotifier {
  private readonly _auth: AuthController;
  private readonly _recovery: Pick<Recovery, 'insist'>;
  private _fields: Readonly<Record<ProfileKey, string>>;
  private _saving = false;
  private _error: string | undefined;

  constructor({ auth, recovery }: Pick<AppState, 'auth'> & { readonly recovery: Pick<Recovery, 'insist'> }) {
    super();
    this._auth = auth;
    this._recovery = recovery;
    this._fields = namesOf(auth.profile);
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
    this._fields = { ...this._fields, [key]: text };
    this.notifyListeners();
  }

  /** True when the shop has taken the names. */
  async save(): Promise<boolean> {
    if (this._saving) return false;
    this._saving = true;
    this._error = undefined;
    this.notifyListeners();
    const names = Object.entries(this._fields).map(([key, text]) => [key, text.trim()]);
    const { sessionIdentity: session } = this._auth;
    const before = namesOf(this._auth.profile);
    const save = () => this._auth.saveProfile(Object.fromEntries(names));
    const isSameSession = () => this._auth.sessionIdentity === session;
    try {
      await save();
      return true;
    } catch (error) {
      if (this.disposed && isPassing(error)) {
        // The page is gone, and nobody there to press again. Whatever has changed the names since is newer.
        const isWanted = () => isSameSession() && sameJson(namesOf(this._auth.profile), before);
        this._recovery.insist(save, isWanted).catch(() => undefined);
      }
      this._error = toldMessage(error, 'ذخیره مشخصات انجام نشد.');
      return false;
    } finally {
      this._saving = false;
      this.notifyListeners();
    }
  }
}

function namesOf({ first_name: first, last_name: last, display_name: shown }: JsonObject) {
  return { first_name: textForm(first), last_name: textForm(last), display_name: textForm(shown) };
}
