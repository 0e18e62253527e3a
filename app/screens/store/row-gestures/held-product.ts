import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { beginChoice, endChoice, type HeldChoice, moveChoice } from './held-choice.ts';

interface Point {
  readonly x: number;
  readonly y: number;
}

/** What is shown over the page while a finger rests on a product. */
export interface HeldView<Action, Preview> {
  readonly actions: readonly Action[];
  readonly preview: Preview;
  readonly choice: HeldChoice;
  /** The finger has gone, and the view fades. */
  readonly isLeaving: boolean;
}

/** A product that a resting finger holds: what it can choose from, and what it has chosen. */
export class HeldProduct<Action, Preview> extends ChangeNotifier {
  /** Finds the action at a point of the screen; set by whoever draws them. */
  hit: (point: Point) => number | undefined = () => undefined;
  private readonly _feedback: PlayFeedback;
  private _view: HeldView<Action, Preview> | undefined;

  constructor(feedback: PlayFeedback) {
    super();
    this._feedback = feedback;
  }

  get view(): HeldView<Action, Preview> | undefined {
    return this._view;
  }

  begin(from: Point, actions: readonly Action[], preview: Preview): void {
    this._feedback('select');
    this._show({ actions, preview, choice: beginChoice(from), isLeaving: false });
  }

  move(to: Point): void {
    const view = this._held;
    if (!view) return;
    const choice = moveChoice(view.choice, to, this.hit(to));
    if (choice.selected !== undefined && choice.selected !== view.choice.selected) this._feedback('select');
    if (choice !== view.choice) this._show({ ...view, choice });
  }

  /** The finger is lifted; gives the action that it has chosen. */
  end(at: Point): Action | undefined {
    const view = this._held;
    const chosen = view && endChoice(view.choice, this.hit(at));
    this.cancel();
    return chosen === undefined ? undefined : view?.actions[chosen];
  }

  cancel(): void {
    const view = this._held;
    if (view) this._show({ ...view, choice: { ...view.choice, selected: undefined }, isLeaving: true });
  }

  /** Nothing is shown any more. */
  finish(): void {
    if (this._view) this._show(undefined);
  }

  private get _held(): HeldView<Action, Preview> | undefined {
    return this._view?.isLeaving ? undefined : this._view;
  }

  private _show(view: HeldView<Action, Preview> | undefined): void {
    this._view = view;
    this.notifyListeners();
  }
}
