import type { PageMethods, PhoneCallOn } from '../platform/phone-methods.ts';
import { type Channels, HostError, type HostValue, NoHandlerError } from '../platform/platform.ts';
import { type PageLook, pageLook } from './theme/page-look.ts';
import type { ViewContext } from './view-context.ts';

export type ZvNativeIcon =
  'loading' | 'info' | 'success' | 'warning' | 'error' | 'question' | 'copy' | 'download';

const channel = 'zelvora/native_feedback';
type News = keyof PageMethods[typeof channel];
type Call = PhoneCallOn<typeof channel>;

/** Hears what the shopper did with a native message, with the message's token when there was one. */
export type NativeFeedbackListener = (method: News, token: number | undefined) => void;

/**
 * The phone's own toasts, questions and download panel, in the colours of the page. Where the phone shows
 * none, the answer says so and the application draws its own.
 */
export class ZvNativeFeedback {
  /** Set by whoever shows the download panel, for as long as it does. */
  progressHandler: ((method: News, token: number) => void) | undefined;
  private readonly _channels: Channels | undefined;
  private readonly _look: () => PageLook;
  private _lastToken = 0;
  private _listener: NativeFeedbackListener | undefined;
  private _stopHandling: (() => void) | undefined;

  constructor(channels?: Channels, look: () => PageLook = pageLook) {
    this._channels = channels;
    this._look = look;
  }

  /** Every toast and every panel takes its own; none comes back in this run. */
  nextToken(): number {
    return ++this._lastToken;
  }

  /** Shows a toast in place of any earlier one, until it is dismissed. Answers whether it is shown. */
  toast(toast: {
    message: string;
    icon: ZvNativeIcon;
    token: number;
    action?: string | undefined;
  }): Promise<boolean> {
    const look = this._look();
    return this._present('toast', {
      ...styleOf(toast.icon, look),
      message: toast.message.trim(),
      token: toast.token,
      action: toast.action ?? null,
      progress: null,
      reduced: look.reducedMotion,
    });
  }

  dismiss(token: number): Promise<boolean> {
    return this._present('dismissToast', { token });
  }

  /**
   * Asks a question. Answers nothing when the phone cannot ask, so that the caller does; a view that is gone
   * or covered by then has not been answered.
   */
  async confirm(
    context: ViewContext,
    question: {
      title: string;
      message: string;
      confirmLabel: string;
      cancelLabel?: string;
      icon: ZvNativeIcon;
    },
  ): Promise<boolean | undefined> {
    if (!context.isCurrent) return false;
    let answer: HostValue;
    try {
      answer = await this._invoke('confirm', {
        ...styleOf(question.icon, this._look()),
        title: question.title.trim(),
        message: question.message.trim(),
        confirm: question.confirmLabel.trim(),
        cancel: (question.cancelLabel ?? 'انصراف').trim(),
      });
    } catch (error) {
      if (error instanceof NoHandlerError) return undefined;
      if (error instanceof HostError) return error.code === 'feedback_unavailable' ? undefined : false;
      throw error;
    }
    if (!context.isCurrent) return false;
    return typeof answer === 'boolean' ? answer : undefined;
  }

  /** Shows the download panel of this token, or what has changed in it. Answers whether it is shown. */
  progress(panel: {
    token: number;
    title: string;
    file: string;
    caption: string;
    detail: string;
    /** In bytes, as `total`. */
    received: number;
    total: number;
    active: boolean;
  }): Promise<boolean> {
    const look = this._look();
    return this._present('progress', {
      ...styleOf('download', look),
      token: panel.token,
      title: panel.title,
      file: panel.file,
      caption: panel.caption,
      detail: panel.detail,
      received: panel.received,
      total: panel.total,
      active: panel.active,
      reduced: look.reducedMotion,
    });
  }

  closeProgress(token: number): Promise<boolean> {
    return this._present('closeProgress', { token });
  }

  /** From now on `listener` alone hears the phone, but for what concerns the download panel. */
  listen(listener: NativeFeedbackListener): void {
    this._stopHandling?.();
    this._listener = listener;
    this._stopHandling = this._channels?.handle(channel, (method, argument) => {
      if (this._listener !== listener) return null;
      const token = Number.isSafeInteger(argument) ? (argument as number) : undefined;
      const concernsPanel = method === 'hideProgress' || method === 'cancelProgress';
      if (concernsPanel && token !== undefined) this.progressHandler?.(method, token);
      else listener(method, token);
      return null;
    });
  }

  /** Does nothing when somebody else listens by now. */
  detach(listener: NativeFeedbackListener): void {
    if (this._listener !== listener) return;
    this._listener = undefined;
    this._stopHandling?.();
    this._stopHandling = undefined;
  }

  private async _present(...call: Call): Promise<boolean> {
    try {
      return (await this._invoke(...call)) === true;
    } catch (error) {
      if (error instanceof NoHandlerError || error instanceof HostError) return false;
      throw error;
    }
  }

  private async _invoke(...call: Call): Promise<HostValue> {
    if (!this._channels) throw new NoHandlerError(channel, call[0]);
    return this._channels.invoke(channel, ...call);
  }
}

function styleOf(icon: ZvNativeIcon, look: PageLook) {
  const dark = look.brightness === 'dark';
  return {
    icon,
    dark,
    surface: look.surface,
    ink: look.onSurface,
    primary: look.primary,
    onPrimary: look.onPrimary,
    success: dark ? 0xff69db9f : 0xff159455,
  };
}
