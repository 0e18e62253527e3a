/*
 * Knows whether a copy or a share of one program is under way and tells its listeners when that
 * changes. Both tasks go through `_run`, which lets in one at a time and gives the place free even
 * when the task throws. Each has a way on when it fails: a share offers the copy, and a copy
 * offers to mark the code.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { copyObjectText } from '../../../design/objects/copy-object-text.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';

interface CodeExampleParts {
  readonly code: string;
  /** The view of this very program: what ends after it has gone, or under another page, is told to nobody. */
  readonly context: ViewContext;
  readonly feedback: PlayFeedback;
  /** Marks the whole program, to be copied by hand. */
  readonly selectCode: () => void;
}

/** Copies and shares a sample program, one task at a time. */
export class CodeExampleState extends ChangeNotifier {
  private readonly _parts: CodeExampleParts;
  private _busy: 'copying' | 'sharing' | undefined;

  constructor(parts: CodeExampleParts) {
    super();
    this._parts = parts;
  }

  get copying(): boolean {
    return this._busy === 'copying';
  }

  get sharing(): boolean {
    return this._busy === 'sharing';
  }

  /**
   * A field and not a method, so that it can be handed to a button without losing `this`.
   */
  readonly copy = (): Promise<void> => this._run('copying', () => this._copy());

  readonly share = (): Promise<void> => this._run('sharing', () => this._share());

  private async _run(task: 'copying' | 'sharing', work: () => Promise<void>): Promise<void> {
    // A second press during a task is dropped and not queued; it gives no feedback either.
    if (this._busy) return;
    this._busy = task;
    this.notifyListeners();
    this._parts.feedback('select');
    try {
      await work();
    } finally {
      this._busy = undefined;
      this.notifyListeners();
    }
  }

  private _copy(): Promise<void> {
    const { code, context, selectCode } = this._parts;
    return copyObjectText(context, code, 'همه کد کپی شد.', {
      failureMessage: 'کپی خودکار انجام نشد. کد را برای کپی دستی انتخاب کنید.',
      failureAction: { label: 'انتخاب کد', onPressed: selectCode },
      // A function, so that it is judged when it is asked and not when the copy begins.
      feedbackAllowed: () => context.isCurrent,
    });
  }

  private async _share(): Promise<void> {
    const { code, context } = this._parts;
    try {
      await context.device?.share({ text: code, subject: 'نمونه کد' });
    } catch {
      // Nobody waits for the toast, so this share has ended and no longer blocks `copy` when the
      // button is pressed.
      const action = { label: 'کپی همه', onPressed: () => void this.copy() };
      if (context.isCurrent) ZvToast.show(context, 'اشتراک مستقیم در دسترس نیست.', { action });
    }
  }
}
