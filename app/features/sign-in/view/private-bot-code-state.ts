/*
 * Keeps the code and its error message for the view, and passes a valid code on to the login it
 * was given. A pasted code goes through the same `edit` as a typed one, so both are stored and
 * judged alike. `submit` and `paste` do nothing once `_isVisible` says no.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Device } from '../../../platform/platform.ts';
import { NativeMessagingLogin } from '../native-messaging-login.ts';

/** The code that a bot has handed out, while it is typed or pasted. It never stays after it was sent. */
export class PrivateBotCodeState extends ChangeNotifier {
  private readonly _login: NativeMessagingLogin;
  private readonly _isVisible: () => boolean;
  private readonly _device: Pick<Device, 'pasteText'>;
  private _code = '';
  private _error: string | undefined;
  private _pasting = false;

  constructor(login: NativeMessagingLogin, isVisible: () => boolean, device: Pick<Device, 'pasteText'>) {
    super();
    this._login = login;
    this._isVisible = isVisible;
    this._device = device;
  }

  get code(): string {
    return this._code;
  }

  get valid(): boolean {
    return NativeMessagingLogin.validPrivateCode(this._code.trim());
  }

  get error(): string | undefined {
    return this._error;
  }

  edit(text: string): void {
    this._code = text;
    // So far it may still become one.
    const isBeginning = /^[0-9a-fA-F]{0,11}$/.test(text.trim());
    // An empty field or `1a2b` shows no error, since up to eleven hex digits match the pattern;
    // longer text has to pass `valid`.
    this._show(this.valid || isBeginning ? undefined : 'کد باید شامل ۱۲ حرف انگلیسی A تا F یا رقم باشد.');
  }

  async submit(): Promise<void> {
    if (!this.valid || !this._isVisible()) return;
    const code = this._code.trim();
    // Emptied before the await, so the code has left the field whatever the request brings; the
    // local copy is what gets sent.
    this._code = '';
    this.notifyListeners();
    await this._login.submitPrivateCode(code, this._isVisible);
  }

  async paste(): Promise<void> {
    if (this._pasting || !this._isVisible()) return;
    this._pasting = true;
    try {
      const text = (await this._device.pasteText())?.trim() ?? '';
      // The page may have closed or the login ended while the clipboard was being read.
      if (!this._isVisible() || this._login.finished) return;
      if (NativeMessagingLogin.validPrivateCode(text)) this.edit(text);
      else this._show('کد معتبر در حافظهٔ کپی پیدا نشد.');
    } catch {
      this._show('کد را با صفحه‌کلید وارد کنید.');
    } finally {
      // Also reached by the early return above; otherwise no further paste would start.
      this._pasting = false;
    }
  }

  private _show(error: string | undefined): void {
    this._error = error;
    this.notifyListeners();
  }
}
