import { Component, createRef, Fragment, type ReactNode } from 'react';
import { afterFrame } from '../toolkit/frames.ts';
import { motionEnded } from '../toolkit/motion-ended.ts';

interface SwitcherProps {
  /** Another one means that the content is another thing, and not the same one changed. */
  readonly id: string | number;
  /** Whose content it is. A tile that is handed from one product to the next does not move. */
  readonly of?: unknown;
  /**
   * Holds the motions: `.name > [data-switch='in']` for what comes and `'out'` for what goes, which lies
   * below it and stays as long as its animation. The stage itself has `data-switching` for so long.
   */
  readonly className: string | undefined;
  /** Hands the focus on to the last button of what comes, when it was inside what goes. */
  readonly keepsFocus?: boolean;
  /** One element, or none. */
  readonly children: ReactNode;
}

interface Switch {
  readonly old: HTMLElement | undefined;
  readonly hadFocus: boolean;
}

/*
 * What needs to know how the page looks, as animations and the focus do, waits for the next frame: asked before,
 * the browser would work out the whole page for an answer while the shopper waits for it.
 */

/** Transition from one view to the next. The one that leaves is a mere picture: it is neither touched nor heard. */
export class Switcher extends Component<SwitcherProps> {
  private readonly _stage = createRef<HTMLDivElement>();

  // The last moment at which the page still shows the old content.
  override getSnapshotBeforeUpdate(before: SwitcherProps): Switch | null {
    if (before.id === this.props.id || before.of !== this.props.of) return null;
    return {
      old: this._shown?.cloneNode(true) as HTMLElement | undefined,
      hadFocus: this._stage.current?.contains(document.activeElement) ?? false,
    };
  }

  override componentDidUpdate(_props: SwitcherProps, _state: unknown, switched: Switch | null): void {
    if (!switched) return;
    const { old, hadFocus } = switched;
    const next = this._shown;
    if (next) {
      play(next, 'in', () => next.removeAttribute('data-switch'));
      if (hadFocus && this.props.keepsFocus) afterFrame(() => this._takeFocus());
    }
    if (old) {
      old.inert = true;
      old.ariaHidden = 'true';
      const stage = this._stage.current;
      stage?.toggleAttribute('data-switching', true);
      stage?.prepend(old);
      play(old, 'out', () => {
        old.remove();
        stage?.toggleAttribute('data-switching', stage.querySelector(':scope > [data-switch=out]') !== null);
      });
    }
  }

  override render(): ReactNode {
    return (
      <div ref={this._stage} className={this.props.className}>
        <Fragment key={this.props.id}>{this.props.children}</Fragment>
      </div>
    );
  }

  private _takeFocus(): void {
    // Unless the shopper has gone on meanwhile.
    if (document.activeElement !== document.body) return;
    [...(this._shown?.querySelectorAll('button') ?? [])].at(-1)?.focus({ preventScroll: true });
  }

  private get _shown(): HTMLElement | undefined {
    const last = this._stage.current?.lastElementChild;
    return last instanceof HTMLElement && last.dataset.switch !== 'out' ? last : undefined;
  }
}

/** Without an animation, as where the shopper wants none, it ends at once. */
function play(element: HTMLElement, direction: 'in' | 'out', done: () => void): void {
  if (element.closest('[data-reduced-motion]')) {
    done();
    return;
  }
  element.dataset.switch = direction;
  afterFrame(() => void motionEnded(element).then(done));
}
