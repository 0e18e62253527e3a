import type { ZvNativeIcon } from '../native-feedback.ts';

export type ZvToastKind = 'info' | 'success' | 'warning' | 'error' | 'loading';

export interface ZvToastAction {
  readonly label: string;
  readonly onPressed: () => void;
}

export interface ToastContent {
  readonly text: string;
  readonly kind: ZvToastKind;
  /** For the phone's own toast, in place of the kind's icon. */
  readonly icon?: ZvNativeIcon | undefined;
  readonly action?: ZvToastAction | undefined;
}

/** An immutable entry of the queue: it is replaced as a whole when something of it changes. */
export interface Notice extends ToastContent {
  readonly id: number;
  /** Raised whenever a later message takes this one's place: who showed the earlier one has no say any more. */
  readonly revision: number;
  readonly key: unknown;
}

const longestQueue = 5;

/** A queue without duplicates: a message takes the place of its like. The first one is shown. */
export class Notices {
  private _list: readonly Notice[] = [];
  private _lastId = 0;

  get current(): Notice | undefined {
    return this._list[0];
  }

  /** Others wait behind the present one. */
  get hasMore(): boolean {
    return this._list.length > 1;
  }

  /** Messages with the same key are alike, or those without any that say the same and ask nothing. */
  add({ key, ...content }: ToastContent & { readonly key?: unknown }): Notice {
    const like = this._list.find((notice) =>
      key === undefined
        ? notice.key === undefined &&
          !notice.action &&
          !content.action &&
          notice.kind === content.kind &&
          notice.text === content.text
        : notice.key === key,
    );
    if (like) {
      return this._replace(like, { ...content, id: like.id, revision: like.revision + 1, key: like.key });
    }
    const notice: Notice = { ...content, id: ++this._lastId, revision: 0, key };
    // Errors are read next; nothing pushes away what is being read.
    const isNext = notice.kind === 'error' && this._list.length >= 2;
    this._list = this._list.toSpliced(isNext ? 1 : this._list.length, 0, notice).slice(0, longestQueue);
    return notice;
  }

  find(id: number, revision?: number): Notice | undefined {
    return this._list.find(
      (notice) => notice.id === id && (revision === undefined || notice.revision === revision),
    );
  }

  change(notice: Notice, content: ToastContent): void {
    this._replace(notice, { ...notice, ...content });
  }

  remove(notice: Notice): void {
    this._list = this._list.filter((other) => other !== notice);
  }

  clear(): void {
    this._list = [];
  }

  private _replace(old: Notice, next: Notice): Notice {
    this._list = this._list.with(this._list.indexOf(old), next);
    return next;
  }
}
